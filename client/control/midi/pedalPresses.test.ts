/*
 * Feeds timed device messages through a press filter and compares the times of those it lets pass.
 */
import { expect, test } from "vitest";
import { makePressFilter } from "./pedalPresses.ts";

/** Milliseconds, value, and whether it came by way of the room. */
type Said = readonly [at: number, value: number, isRelayed?: boolean];

// The knob first counts at 64, is silent at 70, and is ready again once 40 has released it. In the
// last row the relayed copies come 9 ms after the direct ones, within the 300 ms in which the
// other route is ignored.
test.each<[what: string, kind: "cc" | "note", said: readonly Said[], pressed: readonly number[]]>([
  [
    "a pedal",
    "cc",
    [
      [0, 127],
      [50, 0],
      [100, 127],
    ],
    [0, 100],
  ],
  [
    "a pedal that never tells its release",
    "cc",
    [
      [0, 127],
      [400, 127],
    ],
    [0, 400],
  ],
  [
    "a knob that is turned up, down and up again",
    "cc",
    [
      [0, 60],
      [10, 64],
      [20, 70],
      [30, 40],
      [40, 90],
    ],
    [10, 40],
  ],
  [
    "a key that is struck fast",
    "note",
    [
      [0, 90],
      [20, 60],
    ],
    [0, 20],
  ],
  [
    "a pedal at the server's own machine",
    "cc",
    [
      [0, 127],
      [9, 127, true],
      [50, 0],
      [59, 0, true],
      [200, 127],
      [209, 127, true],
    ],
    [0, 200],
  ],
])("%s", (_, kind, said, pressed) => {
  // The filter remembers values and presses, so each row needs its own.
  const isPress = makePressFilter();
  const heard = said.filter(([at, value, isRelayed = false]) =>
    isPress({ kind, ch: 1, num: 64, value, on: kind === "note" ? value > 0 : value >= 64 }, isRelayed, at),
  );
  expect(heard.map(([at]) => at)).toEqual(pressed);
});
