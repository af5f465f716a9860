/*
 * Checks getEasing at a quarter of the way and at both ends, for names, parsed calls and values
 * that are no ease.
 */
import { expect, test } from "vitest";
import { getEasing } from "./easing.ts";

const call = (name: string, ...args: unknown[]) => ({ type: "funcCall", name, args });

// `inOutElastic(1, 1)` at 0.25 runs its first half at 0.5, giving -31/1023, then halves it.
// `in(-1)` is infinite at 0, so the straight line replaces it.
test.each([
  ["linear", 0.25],
  ["easeInSine", 1 - Math.cos(Math.PI / 8)],
  ["easeInOutQuad", 0.125],
  [" inQuad ", 0.0625],
  ["easeOutExpo", 1 - (2 ** 7.5 - 1) / 1023],
  ["easeInBack", 2.7 * 0.25 ** 3 - 1.7 * 0.25 ** 2],
  [call("in", 3), 0.25 ** 3],
  [call("easeOut", 2), 1 - 0.75 ** 2],
  ["outBounce", 7.5625 / 16],
  [call("inOutElastic", 1, 1), -31 / 1023 / 2],
  [call("outIn", 2), 0.375],
  [call("steps", 2), 0],
  [call("steps", 2, 1), 0.5],
  ["easeNowhere", 0.25],
  ["constructor", 0.25],
  [call("in", -1), 0.25],
  [call("rand", 0, 1), 0.25],
  [7, 0.25],
  [undefined, 0.25],
])("%j eases a quarter to %d", (ease, expected) => {
  expect(getEasing(ease)(0.25)).toBeCloseTo(expected, 6);
});

test.each(["Sine", "Back", "Elastic", "Quad", "Expo", "Bounce", "Circ"])("%s runs from 0 to 1", (family) => {
  for (const way of ["In", "Out", "InOut"]) {
    const easing = getEasing(`ease${way}${family}`);
    // A name that fell back to linear would pass the end checks too.
    expect(easing(0.3), way).not.toBe(0.3);
    // Adding 0 turns -0 into 0, which `toEqual` tells apart.
    expect([easing(0), easing(1)].map((value) => Math.round(value * 1000) / 1000 + 0)).toEqual([0, 1]);
  }
});
