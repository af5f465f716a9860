import { expect, test } from "vitest";
import { isElsewhere, makeUpForDrift } from "./makeUpForDrift.ts";

test.each([
  ["what nobody hears stays", 2, 0],
  ["a small drift goes at a tenth of the speed", -40, -2],
  ["a large one by half of it in a second", 1000, 10],
  ["the last bit is not overshot", 2.01, 2],
])("%s", (_, driftMs, expected) => {
  expect(makeUpForDrift(driftMs, 20, 0.02)).toBeCloseTo(expected, 1);
});

test("a page that is 50 ms off is in step half a second later", () => {
  let drift = 50;
  for (let frame = 0; frame < 30; frame++) drift -= makeUpForDrift(drift, 16.7, 0.0167);
  expect(drift).toBeLessThan(3);
});

test.each([
  ["a moment's stall in a score of three seconds", 300, 3000, false],
  ["half of that score", 1500, 3000, true],
  ["a minute in one of ten", 60_000, 600_000, true],
])(
  "a page goes where the room is when it is elsewhere, and else plays what it has missed: %s",
  (_, ms, length, expected) => {
    expect([isElsewhere(ms, 0.02, length), isElsewhere(-ms, 0.02, length)]).toEqual([expected, expected]);
  },
);
