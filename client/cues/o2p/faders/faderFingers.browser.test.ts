/*
 * Plays faders with synthetic pointer events, from the press on the hit area to the drag, the
 * double tap and the rotation handle. Each test opens a fader on a line whose place on the screen
 * is known, so a distance in px can be checked against a position on the path. A press starts on
 * the fader or its handle, while later moves and the release go to the body, as a drag has to go
 * on outside the area where it began.
 */
import { afterEach, expect, test, vi } from "vitest";
import { get } from "../../../control/paramBus.ts";
import { runFrame } from "../../../core/frame.ts";
import { makeScope } from "../../../core/scope.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../../state/project.ts";
import "../o2p.ts";
import { faderOf } from "./fader.ts";

afterEach(() => replaceDrawingScope(null));

/**
 * Gives each opened fader a uid of its own, so that none takes over the place of an earlier one.
 */
let count = 0;

/** On a line from 100 to 300 of a group that is twice as large, shown at half its size: from here on in px. */
async function open(more = "", path = "M50 20H150") {
  replaceDrawingScope(makeScope());
  const uid = `played${++count}`;
  await openScore(`<g transform="scale(2)"><path id="line" d="${path}"/></g><path id="hand" d="M0 0h20"/>
    <rect id="a" x="5" y="5" width="40" height="20" data-velmora="o2p(path:line, trig:touch, uid:${uid}${more})"/>`);
  await runFrame(performance.now());
  await runFrame(performance.now());
  const element = document.getElementById("a")!;
  const fader = faderOf(element)!;
  return {
    uid,
    element,
    fader,
    hit: fader.label.hit,
    left: document.querySelector("#line")!.getBoundingClientRect().x,
  };
}

function point(area: Element, type: string, clientX: number, clientY = 20, pointerId = 1): void {
  area.dispatchEvent(
    new PointerEvent(type, { bubbles: true, cancelable: true, clientX, clientY, pointerId }),
  );
}

/**
 * Rounded to whole px, so fractions from scaling do not matter.
 */
const middleOf = (element: Element) => {
  const { x, width } = element.getBoundingClientRect();
  return Math.round(x + width / 2);
};

test("a fader goes where it is pressed, follows the finger along its path, and keeps to its own part", async () => {
  const { element, fader, hit, left } = await open(", start:0.2, end:0.6");
  const heard: string[] = [];
  for (const type of ["velmora-drag-start", "velmora-drag-end"])
    document.addEventListener(type, (event) => heard.push(`${type} ${(event as CustomEvent).detail.uid}`), {
      once: true,
    });
  // The line is 100 px long on the screen, so 50 px from its left end is position 0.5.
  point(hit, "pointerdown", left + 50);
  expect(middleOf(element)).toBe(Math.round(left + 50));
  // The part runs from 0.2 to 0.6, and (0.5 - 0.2) / 0.4 is 0.75.
  expect(fader.label.valueLabel!.textContent).toBe("0.75");
  // Another finger changes nothing.
  point(hit, "pointerdown", left, 20, 2);
  // Far beyond the line, the fader stops at the end of its own part, 0.6, which is 60 px along.
  // The move after the release must not take it from there.
  point(document.body, "pointermove", left + 500);
  expect(fader.traveller.t).toBeCloseTo(0.6);
  point(document.body, "pointerup", left + 500);
  point(document.body, "pointermove", left);
  expect(middleOf(element)).toBe(Math.round(left + 60));
  expect(heard).toEqual([`velmora-drag-start ${fader.uid}`, `velmora-drag-end ${fader.uid}`]);
});

test("a double tap lets a value be typed, and a quick hand does not", async () => {
  const { fader, hit, left } = await open(", end:0.8");
  const entry = () => document.getElementById("o2p-val-input");
  const press = (to = left + 50) => {
    point(hit, "pointerdown", left + 50);
    point(document.body, "pointermove", to);
    point(document.body, "pointerup", to);
  };
  // This press travels 30 px and so does not count as a first tap. The next one does, and only the
  // third opens the entry.
  press(left + 80);
  press();
  expect(entry()).toBeNull();
  press();
  const field = entry()!.querySelector("input")!;
  // The entry speaks of shares like the label: position 0.5 of a part up to 0.8 is 0.625.
  expect(field.value).toBe("0.625");
  // The first two entries are refused: the field stays open and the fader stays at 0.5. The last
  // is accepted, and a share of 0.25 becomes position 0.25 * 0.8 = 0.2.
  for (const [typed, isOpen, t] of [
    ["1.7", true, 0.5],
    ["0.1234", true, 0.5],
    ["0.25", false, 0.2],
  ] as const) {
    field.value = typed;
    entry()!.querySelector("form")!.requestSubmit();
    expect([entry() !== null, fader.traveller.t]).toEqual([isOpen, t]);
  }
  // As on all other screens.
  expect(fader.label.valueLabel!.textContent).toBe("0.25");
  // Opening the entry has used up the earlier taps, so it takes two new ones.
  press();
  press();
  // The press outside is repeated until the entry has closed.
  await vi.waitFor(() => {
    point(document.body, "pointerdown", 0);
    expect(entry()).toBeNull();
  });
});

test.each([
  ["a ring around it", "", ".velmora-rotation-ring-hit"],
  ["what is drawn for it", ", handle:hand", "#hand"],
])("a fader is turned by %s, as far as its stops", async (_, more, handle) => {
  const { uid, element, fader, left } = await open(`, start:0.5, hmode:limited${more}`);
  const ring = document.querySelector(handle)!;
  const { x, y, width, height } = element.getBoundingClientRect();
  const [cx, cy] = [x + width / 2, y + height / 2];
  point(ring, "pointerdown", cx, cy - 30);
  // Angles run clockwise from the right, and the handle's range of 270 degrees begins at 120.
  // Straight up is 270, which is 150 degrees into it.
  expect(fader.turned).toBeCloseTo(150 / 270);
  point(document.body, "pointermove", cx + 30, cy + 20);
  // The move before went just past the upper stop at 390 degrees, which is 30 below the right.
  // This one, at about 86, lies nearer the lower stop at 120, yet the value must stay at 1 and not
  // jump to 0.
  point(document.body, "pointermove", cx + 2, cy + 30);
  expect(fader.turned).toBe(1);
  await vi.waitFor(() => expect(get(`${uid}.p`)).toBe(1));
  point(document.body, "pointerup", cx, cy);
  fader.moveTo(1);
  await runFrame(performance.now());
  // The ring goes with its label.
  if (ring.id) expect(middleOf(ring)).toBe(left + 100);
  else expect(fader.label.area.contains(ring)).toBe(true);
  // The ring shows its value by the place of a dot, a drawn handle by its own rotation. Both stand
  // at the upper stop.
  const shown =
    document.querySelector(".velmora-rotation-dot")?.getAttribute("cx") ?? ring.getAttribute("transform");
  expect(shown).toMatch(/^20\.7|rotate\(390 /);
});
