/*
 * Moves real elements with synthetic pointer events and compares where they end up. Presses go to
 * the sheet or its handle, moves and releases to the window. Layout is measured, so each test
 * attaches its sheet to the emptied body first.
 */
import { beforeEach, expect, test } from "vitest";
import { element } from "./element.ts";
import { makeDraggable } from "./makeDraggable.ts";

beforeEach(() => document.body.replaceChildren());

/**
 * Only pointer 1 is primary. Events bubble, so a press on a field reaches its handle too.
 */
const point = (on: EventTarget, type: string, clientX: number, clientY: number, pointerId = 1) =>
  on.dispatchEvent(
    new PointerEvent(type, { clientX, clientY, bubbles: true, pointerId, isPrimary: pointerId === 1 }),
  );

test("a sheet that hangs on both sides of a phone and on its bar keeps its size in the hand", () => {
  // With both sides fixed and no width, changing `left` alone would resize the sheet.
  const rules = element("style", {}, ".hanging { position: fixed; left: 8px; right: 8px; bottom: 64px }");
  const sheet = element("div", { class: "hanging" }, element("p", {}, "Tools"));
  document.body.append(rules, sheet);
  makeDraggable(sheet);
  const { width, height, top } = sheet.getBoundingClientRect();
  point(sheet, "pointerdown", 50, 200);
  point(window, "pointermove", 60, 170);
  point(window, "pointerup", 60, 170);
  expect(sheet.getBoundingClientRect()).toMatchObject({ width, height, left: 18, top: top - 30 });
});

// Every drag goes 100 px right and down. From the right edge, a 100 px wide sheet starts at
// innerWidth - 200 and ends at innerWidth - 100. The transform does not count: top goes from 80 to
// 180.
test.each([
  ["by left and top", "left: 100px; top: 80px", ["200px", "180px"]],
  ["by right and top", "right: 100px; top: 80px", [`${innerWidth - 100}px`, "180px"]],
  ["by right and bottom", "right: 100px; bottom: 80px", [`${innerWidth - 100}px`, `${innerHeight - 30}px`]],
  [
    "beside its place by a transform",
    "left: 100px; top: 80px; transform: translateY(-50%)",
    ["200px", "180px"],
  ],
])("a sheet that stands %s follows the hand without a jump, until it is let go", (_, place, [left, top]) => {
  const field = element("input");
  const handle = element("div", { style: "height: 20px" }, field);
  const sheet = element("div", { style: `position: fixed; width: 100px; height: 50px; ${place}` }, handle);
  document.body.append(sheet);
  makeDraggable(sheet, handle);
  const before = sheet.getAttribute("style");
  // The press bubbles up from the input, which needs it for itself, so nothing may move.
  point(field, "pointerdown", 150, 90);
  point(window, "pointermove", 250, 190);
  expect(sheet.getAttribute("style")).toBe(before);
  for (const [lettingGo, finger] of [["pointerup", 1] as const, ["pointerdown", 2] as const]) {
    // The previous round left its own left and top behind.
    sheet.setAttribute("style", before ?? "");
    point(handle, "pointerdown", 150, 90);
    point(window, "pointermove", 250, 190);
    point(window, lettingGo, 250, 190, finger);
    point(window, "pointermove", 300, 300);
    expect([sheet.style.left, sheet.style.top]).toEqual([left, top]);
  }
});
