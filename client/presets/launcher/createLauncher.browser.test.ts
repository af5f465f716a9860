/*
 * Drives the launcher under a pad in a real browser, from the buttons down to the stored items and
 * the pad's places. Before each test the page is emptied, the items are opened and a new scope is
 * made, and only then is a launcher created for the pad. What goes through the store is awaited
 * with `vi.waitFor`, while layout is stepped by hand with `runFrame`.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { element } from "../../ui/element.ts";
import { svgElement } from "../../ui/svgElement.ts";
import { padPresets } from "../controlXYPresets.ts";
import { getByKind, saveByKind } from "../items/itemEdits.ts";
import { openItemsForTests } from "../items/openItemsForTests.ts";
import { addPadsForTests, type PadPlaces } from "../padsForTests.ts";
import { createLauncher } from "./createLauncher.ts";

let places: PadPlaces;
let scope: Scope;

beforeEach(async () => {
  // The helpers below search the whole document and take the first match, so a bar left by an
  // earlier test would be found instead of the new one.
  document.body.replaceChildren();
  places = addPadsForTests("pad");
  await openItemsForTests();
  scope = makeScope();
  // At 300 px the pad is narrower than the 398 px (40 + 340 + 18) a launcher needs to open by
  // itself. The bar stays hidden here, yet events sent by script still reach its buttons.
  const bounds = svgElement("rect", { x: 30, width: 300, height: 100 });
  document.body.append(svgElement("svg", { width: 400, height: 400 }, bounds));
  createLauncher({ uid: "pad", bounds, slots: 4, banks: 3 }, scope);
});

const find = (selector: string) => document.querySelector<HTMLElement>(`.controlxy-launcher ${selector}`)!;
const slot = (index: number) => find(`[data-slot="${index}"]`);
const labels = () => [...document.querySelectorAll(".slot-label")].map(({ textContent }) => textContent);
const bank = () => find(".controlxy-launcher-bank-label").textContent;

/**
 * Sends the pointer events alone, with no click after them, so a slot answers through
 * `watchPresses` and not through its keyboard path.
 */
function press(target: Element): void {
  for (const type of ["pointerdown", "pointerup"])
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
}

test("a slot keeps where the pads are and takes them there again", async () => {
  expect([labels(), bank()]).toEqual([["Empty", "Empty", "Empty", "Empty"], "Bank 1(1/3)"]);
  places["pad"] = { a: { x: 0.4, y: 0.5 } };
  // Back from the first bank leads to the last: (0 - 1 + 3) % 3 = 2, shown as bank 3.
  find('[data-action="prev"]').click();
  await vi.waitFor(() => expect(bank()).toBe("Bank 3(3/3)"));
  const event = new MouseEvent("contextmenu", { bubbles: true, cancelable: true });
  slot(1).dispatchEvent(event);
  expect(event.defaultPrevented).toBe(true);
  const field = document.querySelector<HTMLInputElement>('[role="dialog"] input')!;
  // Bank index 2 and slot index 1, each counted from one.
  expect(field.value).toBe("slot_3_2");
  // What is open for one bank belongs there, wherever the bar has turned to.
  find('[data-action="next"]').click();
  // The bar now shows bank 1, but the dialog remembers bank 3. Unlike `submit()`,
  // `requestSubmit()` fires the submit event.
  field.form?.requestSubmit();
  find('[data-action="prev"]').click();
  await vi.waitFor(() => expect(labels()[1]).toBe("slot_3_2"));

  places["pad"] = { a: { x: 0, y: 0 } };
  // Switches gliding off. The recall then gets a duration of 0, and the places can be compared
  // straight after the press.
  find(".controlxy-launcher-tween-btn").click();
  press(slot(1));
  expect(places["pad"]).toEqual({ a: { x: 0.4, y: 0.5 } });
  press(slot(0));
});

// Only the width on screen decides: 600 px is enough for the 398 px needed, 200 px is not. The
// third case draws 4000 units in the same 600 px, so a bar scaled along with the drawing would
// shrink to 0.15 of its size.
test.each([
  { units: 100, width: 600, isOpen: true },
  { units: 100, width: 200, isOpen: false },
  { units: 4000, width: 600, isOpen: true },
])("a pad of $units units, $width px wide, has buttons for fingers", async ({ units, width, isOpen }) => {
  const bounds = svgElement("rect", { width: units, height: units / 4 });
  const svg = svgElement("svg", { viewBox: `0 0 ${units} ${units}`, width, height: width }, bounds);
  document.body.replaceChildren(element("div", { style: "position: absolute; top: 0" }, svg));
  createLauncher({ uid: "fine", bounds, slots: 4, banks: 3 }, scope);
  await runFrame(performance.now());
  const [bar, toggle] = [".controlxy-launcher", ".launcher-toggle"].map(
    (name) => document.querySelector<HTMLElement>(name)!,
  );
  expect(bar!.checkVisibility()).toBe(isOpen);
  if (!isOpen) toggle!.click();
  const { height } = slot(0).getBoundingClientRect();
  // The rectangle includes transforms and `offsetHeight` does not, so they agree only if the
  // drawing's scale leaves the buttons alone.
  expect(height).toBeCloseTo(slot(0).offsetHeight, 2);
  toggle!.click();
  // Once the toggle has been used, the performer's choice holds: the next frame must not open the
  // bar again, even where there is room.
  await runFrame(performance.now());
  expect(bar!.checkVisibility()).toBe(false);
});

test("a pad at the foot of a narrow window is not covered by its presets", async () => {
  const bounds = svgElement("rect", { width: 100, height: 100 });
  const svg = svgElement("svg", { viewBox: "0 0 100 100", width: 200, height: 200 }, bounds);
  // Leaves 60 px under the pad, enough for the toggle but not for the open bar, and little room at
  // either side.
  const style = `position: fixed; left: ${innerWidth / 2 - 100}px; bottom: 60px; height: 200px`;
  document.body.replaceChildren(element("div", { style }, svg));
  createLauncher({ uid: "low", bounds, slots: 4, banks: 3 }, scope);
  await runFrame(performance.now());
  document.querySelector<HTMLElement>(".launcher-toggle")!.click();
  const { bottom } = document.querySelector(".controlxy-launcher")!.getBoundingClientRect();
  expect(bottom).toBeLessThanOrEqual(bounds.getBoundingClientRect().top);
});

test("sequences run on from bank to bank, and every bar shows what plays", async () => {
  for (const name of ["a", "b", "c", "d", "e"]) padPresets.defineSequence(name, ["x"], { loop: true });
  find(".controlxy-launcher-mode-btn").click();
  find('[data-action="next"]').click();
  // Five sequences on four slots: the second bank starts at index 1 * 4 + 0 = 4, which is `e`.
  await vi.waitFor(() => expect(labels()).toEqual(["e", "Empty", "Empty", "Empty"]));
  find('[data-action="seq-play"]').click();
  // Play takes the first of all sequences, whichever bank is shown.
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("[>] a");
  press(slot(0));
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("[>] e");
  find('[data-action="seq-stop"]').click();
  expect(find(".controlxy-launcher-seq-status").textContent).toBe("");
});

test("it shows what others have put into it, however little that was, and goes with its pad", async () => {
  // Bank 9 is clamped to the last of three, a slot without a type counts as a preset, and both 7
  // and the null bank read as empty.
  saveByKind("launcher", "pad", { currentBank: 9, banks: [{ slots: [{ name: "calm" }, 7] }, null] });
  await vi.waitFor(() => expect(bank()).toBe("Bank 3(3/3)"));
  find('[data-action="next"]').click();
  await vi.waitFor(() => expect(labels()).toEqual(["calm", "Empty", "Empty", "Empty"]));

  scope.dispose();
  expect(document.querySelector(".controlxy-launcher")).toBeNull();
  // Disposing of the scope takes away the bar only; what the launcher holds stays among the items.
  expect(getByKind("launcher", "pad")).not.toBeNull();
});
