import { expect, test } from "vitest";
import { bringToMusic, moveItem } from "./moveItem.ts";
import { NO_SHIFT, shiftOfMove } from "./musicShift.ts";

const move = { drawn: { x: 5, y: 0 }, world: { x: 10, y: 1 } };
const at = (x: number, y: number) => ({ space: "score", x, y });

test.each([
  ["a note", { kind: "text", placement: at(1, 2) }, { kind: "text", placement: at(11, 3) }],
  ["a marker", { kind: "marker", placement: at(1, 0) }, { kind: "marker", placement: at(11, 0) }],
  [
    "ink, which counts in the drawing's own units",
    { kind: "stroke", placement: { space: "score" }, stroke: { width: 2, points: [{ x: 1, y: 2, p: 0.5 }] } },
    { kind: "stroke", placement: { space: "score" }, stroke: { width: 2, points: [{ x: 6, y: 2, p: 0.5 }] } },
  ],
  [
    "a sound",
    { kind: "audioObject", placement: { ...at(1, 2), extent: 9 } },
    { kind: "audioObject", placement: { ...at(11, 3), extent: 9 } },
  ],
  ["a note on a page", { kind: "text", anchor: { mode: "page" }, placement: at(1, 2) }, null],
  ["what an old file has left incomplete", { kind: "text" }, null],
])("%s goes with the music", (_, item, expected) => {
  expect(moveItem(item, shiftOfMove(move, false))).toEqual(expected);
});

test("in a score that scrolls down, a marker goes down", () => {
  expect(moveItem({ kind: "marker", placement: at(1, 0) }, shiftOfMove(move, true))).toEqual({
    kind: "marker",
    placement: at(2, 0),
  });
});

test.each([
  ["in the same save, however others have measured its shift", 5326, 1],
  ["in that save on a drive that keeps its time to the second", 5000, 1],
  ["in another save within the same second", 5327, 11],
])("a note is brought to its music %s", (_, saved, x) => {
  const here = { ...shiftOfMove(move, false), saved: 5326 };
  const note = { kind: "text", placement: at(1, 0), music: { ...NO_SHIFT, saved } };
  expect(bringToMusic(note, here)).toEqual({ kind: "text", placement: at(x, x === 1 ? 0 : 1) });
});
