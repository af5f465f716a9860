import { expect, test } from "vitest";
import { resolvePausedPosition } from "./pausedPosition.ts";

const score = { duration: 600_000, scoreWidth: 40_960, playheadX: 7, elapsedTime: 9 };
const counting = { ...score, startTimestamp: 1000, speedMultiplier: 1 };

test.each([
  ["its own clock", { ...counting, speedMultiplier: 0.5 }, { playheadX: 5 }, 4000, 1500, 102.4],
  ["its own clock, up to the end", counting, {}, 9_000_000, 600_000, 40_960],
  [
    "its own clock at rate 1 when there is none",
    { ...counting, speedMultiplier: 0 },
    {},
    601_000,
    600_000,
    40_960,
  ],
  ["its position when no duration is known", { ...counting, duration: 0 }, {}, 4000, 0, 7],
  ["the report when it was not counting", score, { elapsedTime: "2500", playheadX: -5 }, 0, 2500, 7],
  ["a report of nothing as 0", score, { elapsedTime: null }, 0, 0, 7],
  ["what it knew when nothing is reported", score, {}, 0, 9, 7],
])("a pause takes %s", (_, state, reported, now, elapsedTime, playheadX) => {
  expect(resolvePausedPosition(state, reported, now)).toEqual({ elapsedTime, playheadX });
});
