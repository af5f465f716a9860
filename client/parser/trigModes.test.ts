/*
 * Checks that `isObjectTrig` accepts source names and rejects mode words, conditions, blanks and
 * values that are not strings.
 */
import { expect, test } from "vitest";
import { isObjectTrig } from "./trigModes.ts";

test("a trigger is an object unless it is a mode, a condition or nothing", () => {
  expect(["mover", "hit.wav", "Toggle2"].every(isObjectTrig)).toBe(true);
  expect(["auto", "Playhead", "fader1.t>0.7", "", " ", undefined, null, 3].filter(isObjectTrig)).toEqual([]);
});
