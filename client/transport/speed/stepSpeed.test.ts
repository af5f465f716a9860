/*
 * Each row gives a speed, a step and the result: steps over zero, rounding and both bounds.
 */
import { expect, test } from "vitest";
import { stepSpeed } from "./stepSpeed.ts";

test.each([
  [1, 0.1, 1.1],
  [0.2, 0.1, 0.3],
  [0.1, -0.1, -0.1],
  [-0.1, 0.1, 0.1],
  [0.2, -0.1, 0.1],
  [0.15, -0.1, -0.1],
  [2.95, 0.1, 3],
  [-3, -0.1, -3],
])("from %d by %d to %d", (speed, delta, next) => {
  expect(stepSpeed(speed, delta)).toBe(next);
});
