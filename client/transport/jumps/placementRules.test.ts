import { expect, test } from "vitest";
import { alongAxisOffset, crossAxisOffset } from "./placementRules.ts";

const score = { playheadX: 0, scale: 0.5, rendered: 10_000, viewport: 1000, offset: 0.5, reversed: false };

test.each([
  ["a score begins at the playhead", {}, 500],
  ["the far end stays at the window's edge", { playheadX: 19_600 }, -9000],
  ["a short score has no far end to hold", { rendered: 800, playheadX: 1600 }, -300],
  ["a reversed score keeps its near end at the edge", { reversed: true }, 0],
  ["a reversed score begins at its full width", { reversed: true, playheadX: 20_000 }, -9500],
])("%s", (_, change, along) => {
  expect(alongAxisOffset({ ...score, ...change })).toBe(along);
});

test.each([
  [2000, 0, { across: -500, pan: 0 }],
  [2000, 2000, { across: 750, pan: 1250 }],
  [2000, -5000, { across: -1750, pan: -1250 }],
  [600, 0, { across: 200, pan: 0 }],
  [600, Number.NaN, { across: 200, pan: 0 }],
])("a score %d px high in a window of 1000, panned by %d", (rendered, pan, expected) => {
  expect(crossAxisOffset(rendered, 1000, pan)).toEqual(expected);
});
