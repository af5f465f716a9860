import { expect, test } from "vitest";
import { timeText } from "./markerTime.ts";

const pauses = [
  { x: 10, dur: 4, uid: "breath" },
  { x: 12, dur: 4, uid: "breath" },
  { x: 20, dur: 6 },
  { x: 900, dur: 60 },
];

test.each([
  [65_000, pauses, "1:05 (+10s pauses = 1:15)"],
  [3_725_900, [], "1:02:05"],
  [undefined, pauses, ""],
])("tells when the playhead comes after %s ms", (scoreMs, before, text) => {
  expect(timeText(scoreMs, before, (x) => x < 500)).toBe(text);
});
