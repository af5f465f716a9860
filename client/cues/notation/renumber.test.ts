/*
 * Checks how notes are recognised after a change of pitches, and that saved edits follow them to
 * their new numbers.
 */
import { expect, test } from "vitest";
import { pairNotes } from "./renumber.ts";
import { followPitches } from "./savedEdits.ts";

test.each([
  ["one before them", "C D E", "B C D E", [null, 0, 1, 2]],
  ["one between them", "C D E", "C D F E", [0, 1, null, 2]],
  ["the same note once more", "C D", "C C D", [0, null, 1]],
  ["one less", "C D E", "C E", [0, 2]],
  ["one less, and another pitch", "C D E F", "C G F", [0, null, 3]],
  ["one more, and another pitch before that", "C D E", "F D E G", [0, 1, 2, null]],
  ["all transposed", "C D E", "D E F", [0, 1, 2]],
] as const)("notes are known again with %s", (_, before, now, expected) => {
  // In `C D E F` to `C G F`, two notes stood between C and F and one stands there now, so G counts
  // as new.
  expect(pairNotes(before.split(" "), now.split(" "))).toEqual(expected);
});

test("what was said about a note stays with it, and so do glisses", () => {
  const edits = {
    pitches: [["C", "D", "E"]],
    samples: { 1: "bell.wav" },
    glisses: [{ from: { index: 0 }, to: { index: 1 } }],
  };
  // C moves from 0 to 2 and D from 1 to 3, taking sample and gliss ends along.
  expect(followPitches(edits, [["A", "B", "C", "D"]])).toMatchObject({
    samples: { 3: "bell.wav" },
    glisses: [{ from: { index: 2 }, to: { index: 3 } }],
  });
  const system = { pitches: [["C"], ["D"]], stave_1: { dynamics: { 0: "pp" } } };
  expect(followPitches(system, [["C"], ["E", "D"]])).toMatchObject({ stave_1: { dynamics: { 1: "pp" } } });
});
