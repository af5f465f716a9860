/*
 * Checks that angles wrap to 0 up to 360, and which way a turn takes.
 */
import { expect, test } from "vitest";
import { shortestArc, wrapAngle } from "./angles.ts";

// `toBe` tells -0 from 0, and -1e-20 + 360 rounds to 360, which must wrap once more.
test.each([
  [0, 0],
  [360, 0],
  [-90, 270],
  [725, 5],
  [-1e-20, 0],
  [Number.NaN, 0],
])("%f degrees are %f", (degrees, wrapped) => {
  expect(wrapAngle(degrees)).toBe(wrapped);
});

test.each([
  [350, 10, 20],
  [10, 350, -20],
  [0, 180, 180],
  [180, 0, -180],
  [90, 300, -150],
])("from %i to %i is a turn of %i degrees", (from, to, way) => {
  expect(shortestArc(from, to)).toBe(way);
});
