/*
 * Checks the functions that put notes on a written staff, move them and take them away. Marks and
 * glisses are stored by note index, so much of this is about indexes shifting when a note comes or
 * goes. The rest covers how a height becomes a pitch and how a place becomes a column.
 */
import { expect, test } from "vitest";
import { settingsOf, withSettings } from "../edit/noteSettings.ts";
import type { NotationSavedEntry } from "../savedEdits.ts";
import { notesOf, pitchAt, toColumn, withAlter, withNote, withoutNote } from "./writeNotes.ts";

const staff = (keysig = "", clef = "treble"): NotationSavedEntry => ({
  written: { drawing: "score.svg", x: 0, y: 0, staffHeight: 40, keysig, staves: [{ clef, pitches: [] }] },
});
const stave = 0;
const write = (edits: NotationSavedEntry, ...notes: [pitch: string, at: number][]) =>
  notes.reduce((now, [pitch, at]) => withNote(now, { stave }, { pitch, at }), edits);
const read = (edits: NotationSavedEntry) => notesOf(edits, stave).map(({ pitch, at }) => `${pitch} ${at}`);

test("notes stand where they are put, from left to right, and keep their marks when others come and go", () => {
  // Written second, the A4 still comes first because 20 lies left of 100.
  const two = write(staff(), ["~C5", 100], ["~A4", 20]);
  expect(read(two)).toEqual(["~A4 20", "~C5 100"]);
  const place = { stave, index: 1 };
  const accented = withSettings(two, place, {
    ...settingsOf(two, place),
    articulations: ["accent"],
    gliss: "",
    dynamic: "f",
  });
  // The D5 at 60 pushes the C5 from index 1 to 2, and its accent and dynamic have to follow.
  const three = write(accented, ["~D5", 60]);
  expect(read(three)).toEqual(["~A4 20", "~D5 60", "~C5 100"]);
  expect(three.stave_0).toMatchObject({ articulations: { 2: ["accent"] }, dynamics: { 2: "f" } });
  // At 0 the C5 stands before the A4 at 20, so its marks go from index 2 to 0.
  const moved = withNote(three, { stave, index: 2 }, { pitch: "~C5", at: 0 });
  expect(moved.stave_0).toMatchObject({ articulations: { 0: ["accent"] } });
  expect(withoutNote(moved, { stave, index: 0 }).stave_0?.articulations).toBeUndefined();
});

test("a gliss goes with its notes, and ends with either of them", () => {
  const two = write(staff(), ["~A4", 20], ["~C5", 100]);
  const place = { stave, index: 0 };
  const sliding = withSettings(two, place, { ...settingsOf(two, place), gliss: "wavy" });
  // A note in front shifts both ends of the gliss, from 0 and 1 to 1 and 2.
  const later = write(sliding, ["~E4", 0]);
  expect(later.glisses).toMatchObject([{ from: { index: 1 }, to: { index: 2 }, style: "wavy" }]);
  expect(withoutNote(later, { stave, index: 2 }).glisses).toEqual([]);
});

// Position 0 is the middle line: D3 in the bass clef, so six steps up is C4.
test.each([
  ["treble", "", 0, "~B4"],
  ["treble", "2b", 0, "~Bb4"],
  ["treble", "1#", 4, "~F#5"],
  ["bass", "", 6, "~C4"],
  ["alto", "", -7, "~C3"],
])("in the %s clef with the key %j, %i half spaces up stands %s", (clef, keysig, position, pitch) => {
  expect(pitchAt(position, staff(keysig, clef).written!, stave)).toBe(pitch);
});

test("notes near each other share a column, and accidentals go down to quarter-tones", () => {
  const one = write(staff(), ["~B4", 50]);
  // 53 is close enough to join the column at 50, 60 stands by itself, and a place before the first
  // column becomes 0.
  expect([53, 60, -5].map((at) => toColumn(one, at, {}))).toEqual([50, 60, 0]);
  // A note does not count as its own neighbour, or it could not be moved by a little.
  expect(toColumn(one, 53, { stave, index: 0 })).toBe(53);
  expect(read(withAlter(one, { stave, index: 0 }, -0.5))).toEqual(["~B4-50 50"]);
});
