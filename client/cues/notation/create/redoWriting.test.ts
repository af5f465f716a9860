/*
 * Checks how redoWriting joins two versions of a staff that grew from the same entry. The helpers
 * write notes, mark them by index and read them back as pitch and dynamic, from left to right.
 */
import { expect, test } from "vitest";
import { settingsOf, withSettings } from "../edit/noteSettings.ts";
import type { NotationSavedEntry } from "../savedEdits.ts";
import { redoWriting } from "./redoWriting.ts";
import { notesOf, withNote, withoutNote } from "./writeNotes.ts";

const stave = 0;
const write = (edits: NotationSavedEntry, ...notes: [pitch: string, at: number][]) =>
  notes.reduce((now, [pitch, at]) => withNote(now, { stave }, { pitch, at }), edits);
const mark = (edits: NotationSavedEntry, index: number, dynamic: string) =>
  withSettings(edits, { stave, index }, { ...settingsOf(edits, { stave, index }), dynamic });
const read = (edits: NotationSavedEntry) =>
  notesOf(edits, stave).map(({ pitch }, index) => pitch + settingsOf(edits, { stave, index }).dynamic);

const empty: NotationSavedEntry = {
  written: {
    drawing: "score.svg",
    x: 0,
    y: 0,
    staffHeight: 40,
    keysig: "",
    staves: [{ clef: "treble", pitches: [] }],
  },
};
/**
 * Notes are matched by pitch and by place within 1e-6, so these fractions need not agree to the
 * last digit.
 */
const before = write(empty, ["~C4", 34.01], ["~D4", 72.0725], ["~E4", 139.385]);

test("two who write on one staff both keep their notes, with what they have said of them", () => {
  // Without the D4, the new A4 has index 1 and gets the "p". The others mark that D4 with "f", yet
  // its deletion here wins.
  const mine = mark(write(withoutNote(before, { stave, index: 1 }), ["~A4", 90]), 1, "p");
  const theirs = mark(write(before, ["~F4", 10], ["~G4", 100]), 2, "f");
  expect(read(redoWriting(before, mine, theirs))).toEqual(["~F4", "~C4", "~A4p", "~G4", "~E4"]);
  expect(read(redoWriting(before, mark(before, 2, "mf"), theirs))).toEqual([
    "~F4",
    "~C4",
    "~D4f",
    "~G4",
    "~E4mf",
  ]);
  expect(redoWriting(before, before, theirs)).toBe(theirs);
});

test("a staff is moved by one and written on by another, also before the room has confirmed it", () => {
  // Only x differs from before, so x comes from here and the notes come from the others.
  const moved = { ...before, written: { ...before.written!, x: 50 } };
  const merged = redoWriting(before, moved, write(before, ["~A4", 0]));
  expect([merged.written!.x, read(merged)]).toEqual([50, ["~A4", "~C4", "~D4", "~E4"]]);
  // Without a confirmed entry the staff counts as having been empty: C4, D4 and E4 are all new
  // here, but are not written twice.
  expect(read(redoWriting(undefined, before, write(before, ["~A4", 0])))).toEqual([
    "~A4",
    "~C4",
    "~D4",
    "~E4",
  ]);
});
