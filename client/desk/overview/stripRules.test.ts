/*
 * Checks the strip's arithmetic with plain numbers, without a page.
 */
import { expect, test } from "vitest";
import { needsDrawing, placeInStrip, shiftFor } from "./stripRules.ts";

/**
 * At 0.2 px a unit, 1,000 px hold 5,000 units.
 */
const strip = { vertical: false, length: 1000, breadth: 140, scale: 0.2 };
const drawn = { ...strip, centre: 10_000 };

// The picture reaches one strip length beyond what is seen on either side. From 10,000 to 15,000
// is exactly that; 15,001 makes 1000.2 px and needs a new one.
test.each([
  ["nothing is drawn yet", null, strip, 0, true],
  ["one length away", drawn, strip, 15_000, false],
  ["a hair further", drawn, strip, 15_001, true],
  ["a hair further back", drawn, strip, 4_999, true],
  ["the window is another", drawn, { ...strip, length: 999 }, 10_000, true],
  ["the score has turned", drawn, { ...strip, vertical: true }, 10_000, true],
])("%s", (_, was, now, playheadX, isNeeded) => {
  expect(needsDrawing(was, now, playheadX)).toBe(isNeeded);
});

test("the picture goes on by half pixels at least", () => {
  expect(shiftFor(drawn, 10_000, null)).toBe(0);
  expect(shiftFor(drawn, 10_002, 0)).toBe(0);
  expect(shiftFor(drawn, 10_003, 0)).toBeCloseTo(-0.6);
});

test("what the window shows lies around the middle, however far the music is", () => {
  // Along: 500 + (9,000 − 10,000) × 0.2 = 300.
  const seen = { start: 9_000, size: 2_000, acrossStart: 100, acrossSize: 300 };
  expect(placeInStrip(strip, 10_000, seen)).toEqual({ along: 300, length: 400, across: 20, breadth: 60 });
});
