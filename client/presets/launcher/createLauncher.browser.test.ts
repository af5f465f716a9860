import { beforeEach, expect, test, vi } from "vitest";
import { makeScope, type Scope } from "../../core/scope.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { padPresets } from "../controlXYPresets.ts";
import { getByKind, saveByKind } from "../items/itemEdits.ts";
import { openItemsForTests } from "../items/openItemsForTests.ts";
import { addPadsForTests, type PadPlaces } from "../padsForTests.ts";
import { createLauncher } from "./createLauncher.ts";

let places: PadPlaces;
let scope: Scope;

beforeEach(async () => {
  document.body.replaceChildren();
  places = addPadsForTests("pad");
  await openItemsForTests();
  scope = makeScope();
  const parent = svgElement("svg", { width: 400, height: 400 });
  document.body.append(parent);
  const bounds = { x: 30, y: 0, width: 300, height: 100 };
  createLauncher({ uid: "pad", bounds, slots: 4, banks: 3, parent }, scope);
});

const find = (selector: string) => document.querySelector<HTMLElement>(`.controlxy-launcher ${selector}`)!;
const slot = (index: number) => find(`[data-slot="${index}"]`);
const labels = () => [...document.querySelectorAll(".slot-label")].map(({ textContent }) => textContent);
const bank = () => find(".controlxy-launcher-bank-label").textContent;

function press(target: Element): void {
  for (const type of ["pointerdown", "pointerup"])
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
}

test("a slot keeps where the pads are and takes them there again", async () => {
  expect([labels(), bank()]).toEqual([["Empty", "Empty", "Empty", "Empty"], "Bank 1(1/3)"]);
  places["pad"] = { a: { x: 0.4, y: 0.5 } };
  find('[data-action="prev"]').click();
  await vi.waitFor(() => expect(bank()).toBe("Bank 3(3/3)"));
  const event = new MouseEvent("contextmenu", { bubbles: true, cancelable: true });
  slot(1).dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
  const field = document.querySelector<HTMLInputElement>('[role="dialog"] input')!;
  expect(field.value).toBe("slot_3_2");
  // What is open for one bank belongs there, wherever the bar has turned to.
  find('[data-action="next"]').click();
  field.form?.requestSubmit();
  find('[data-action="prev"]').click();
  await vi.waitFor(() => expect(labels()[1]).toBe("slot_3_2"));

  places["pad"] = { a: { x: 0, y: 0 } };
  find(".controlxy-launcher-tween-btn").click();
  press(slot(1));
  expect(places["pad"]).toEqual({ a: { x: 0.4, y: 0.5 } });
  press(slot(0));
});

test("its buttons are as large on a score in millimetres, also in a layer of another scale", () => {
  const group = svgElement("g", { transform: "scale(0.25)" });
  const svg = svgElement("svg", { viewBox: "0 0 250 250", width: 500, height: 500 }, group);
  document.body.replaceChildren(svg);
  const bounds = { x: 60, y: 0, width: 600, height: 100 };
  createLauncher({ uid: "fine", bounds, slots: 4, banks: 3, parent: group }, scope);
  const row = find(".controlxy-launcher-buttons");
  // A drawing of the usual height would show a pixel of theirs as one, too.
  expect([row.offsetWidth, row.getBoundingClientRect().width]).toEqual([300, 300]);
});

test("sequences run on from bank to bank, and every bar shows what plays", async () => {
  for (const name of ["a", "b", "c", "d", "e"]) padPresets.defineSequence(name, ["x"], { loop: true });
  find(".controlxy-launcher-mode-btn").click();
  find('[data-action="next"]').click();
  await vi.waitFor(() => expect(labels()).toEqual(["e", "Empty", "Empty", "Empty"]));
  find('[data-action="seq-play"]').click();
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("[>] a");
  press(slot(0));
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("[>] e");
  find('[data-action="seq-stop"]').click();
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("");
});

test("it shows what others have put into it, however little that was, and goes with its pad", async () => {
  saveByKind("launcher", "pad", { currentBank: 9, banks: [{ slots: [{ name: "calm" }, 7] }, null] });
  await vi.waitFor(() => expect(bank()).toBe("Bank 3(3/3)"));
  find('[data-action="next"]').click();
  await vi.waitFor(() => expect(labels()).toEqual(["calm", "Empty", "Empty", "Empty"]));

  const container = document.querySelector<HTMLElement>(".controlxy-launcher-container")!;
  const circle = document.querySelector(".controlxy-hideshow-circle")!;
  press(circle);
  expect(container.style.display).toBe("none");
  press(circle);
  expect(container.style.display).toBe("");
  scope.dispose();
  expect(document.querySelector("svg")?.childElementCount).toBe(0);
  expect(getByKind("launcher", "pad")).not.toBeNull();
});
