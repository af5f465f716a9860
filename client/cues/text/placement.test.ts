import { expect, test } from "vitest";
import { isOver, keepReading, nudge, roomAround, scrollLength } from "./placement.ts";

test.each([
  ["within the window", 100, 300, 0],
  ["over its beginning", -20, 300, 28],
  ["over its end", 500, 1030, -38],
  ["wider than the window", -300, 1200, 308],
])("a text that lies %s is moved by what is cut off", (_, start, end, move) => {
  expect(nudge(start, end, 1000)).toBe(move);
});

test("a text folds towards the nearer edge, but into no thin column", () => {
  expect([500, 300, 900, 20].map((x) => roomAround(x, 1000))).toEqual([984, 584, 400, 400]);
});

test.each([
  [99, false, false],
  [100, false, true],
  [150, false, true],
  [151, false, false],
  [150, true, false],
  [20, true, true],
])("a playhead at %d, vertical: %s, is over the area: %s", (at, isVertical, expected) => {
  const playhead = { x: at - 1, y: at - 1, width: 2, height: 2 };
  expect(isOver(playhead, { x: 100, y: 10, width: 50, height: 30 }, isVertical)).toBe(expected);
});

test("a tablet that is turned shows the speaker the same words", () => {
  const wide = { box: 400, padding: 400, text: 1000 };
  const narrow = { box: 600, padding: 600, text: 1800 };
  // The middle of the text is in the middle of the box.
  expect(keepReading(700, wide, narrow)).toBe(1200);
  expect([0, scrollLength(wide)].map((shift) => keepReading(shift, wide, narrow))).toEqual([
    0,
    scrollLength(narrow),
  ]);
});
