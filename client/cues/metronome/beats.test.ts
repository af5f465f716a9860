import { expect, test } from "vitest";
import { type Beats, dueBeats, nextBeat, numberInBar, pulseAt } from "./beats.ts";

/** 120 in a minute, four to a bar, the first one at 10 seconds. */
const beats: Beats = { origin: 10_000, period: 500, perBar: 4 };

test.each([
  ["at the first one's own place", 10_000, 1, 2],
  ["between two", 13_200, 7, 4],
  ["too late for the nearest", 12_990, 7, 4],
  ["long before the first", 8_100, -3, 2],
])("who begins %s goes on with the next beat", (_, now, beat, number) => {
  expect(nextBeat(beats, now)).toBe(beat);
  expect(numberInBar(beats, beat)).toBe(number);
});

test.each([
  ["in time", 11_400, [3]],
  ["nothing near", 11_190, []],
  ["two beats late", 12_450, [3, 4, 5]],
  ["after a sleep", 19_900, [20]],
])("beats are prepared a little ahead: %s", (_, now, due) => {
  expect(dueBeats(beats, 3, now, 0)).toEqual(due);
});

test("the pulse tells the beat, the way through the bar and the bar", () => {
  expect(pulseAt(beats, 9_999)).toBeNull();
  expect(pulseAt(beats, 13_250)).toEqual({ beat: 3, phase: 0.625, bar: 1 });
});
