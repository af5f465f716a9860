/*
 * Checks how many corners a path yields and which corner a step passes, each with a table of
 * cases.
 */
import { expect, test } from "vitest";
import { cornerPassed, cornersOf } from "./corners.ts";

test.each([
  ["M0,0 L100,0 L100,100 L0,100 Z", 4],
  ["M0 0 100 0 100 100 Z", 3],
  ["M0,0 H100 V100 H0 z", 4],
  ["M0,0 C50,0 100,50 100,100 Z", 4],
  ["M0,0 L100,0 L100,100 L0,100", null],
  ["M0,0 L100,0 Z", null],
])("%s has %s corners", (data, count) => {
  const corners = cornersOf(data);
  expect(corners).toEqual(count && Array.from({ length: count }, (_, index) => index / count));
});

// Steps over 0.5 cross the beginning: 0.95 to 0.02 passes corner 0, but 0.95 to 0.3 lands too far
// in.
test.each<[from: number, to: number, passed: number | null]>([
  [0.2, 0.6, 1],
  [0.6, 0.7, null],
  [0.6, 0.4, 2],
  [0.95, 0.02, 0],
  [0.95, 0.3, null],
  [0.01, 0.95, 0],
  [0.01, 0.03, 0],
  [0.03, 0.01, 0],
  [0.03, 0.04, null],
])("from %f to %f on a square an object passes corner %s", (from, to, passed) => {
  expect(cornerPassed(from, to, [0, 0.25, 0.5, 0.75])).toBe(passed);
});
