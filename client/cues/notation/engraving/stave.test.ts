/*
 * Checks what `readStave` makes of pitch texts and options: signs, places on the staff, clef and
 * labels.
 */
import { expect, test } from "vitest";
import { readStave, type StaveOptions } from "./stave.ts";

// The third F needs a natural because a sharp one stands before it; the fourth follows a natural
// and needs nothing. In A flat, 61 is the signature's own D flat, while 66 becomes G flat and
// shows its sign.
test.each<[string, string, StaveOptions, string[]]>([
  ["a key signature speaks for its notes", "~F#4 ~F4 ~B4", { keysig: "D" }, ["", "Natural", ""]],
  ["an accidental holds for one note only", "~F#4 ~F#4 ~F4 ~F4", {}, ["Sharp", "Sharp", "Natural", ""]],
  [
    "quarter-tones have their own signs",
    "~A4+50 ~A4-50 ~Bb4-50 ~F#4+50",
    {},
    [
      "QuarterToneSharpStein",
      "QuarterToneFlatStein",
      "ThreeQuarterTonesFlatZimmermann",
      "ThreeQuarterTonesSharpStein",
    ],
  ],
  ["numbers are spelled in the key", "61 66 70", { keysig: "Ab" }, ["", "Flat", ""]],
])("%s", (_, pitches, options, signs) => {
  const { notes } = readStave(pitches.split(" "), options);
  expect(notes.map(({ accidental = "" }) => accidental.replace("accidental", ""))).toEqual(signs);
});

// Positions count half spaces from the middle line: B4 in treble, six steps above middle C.
test.each([
  ["treble", -6],
  ["treble8vb", 1],
  ["bass", 6],
  ["alto", 0],
  ["tenor", 2],
])("middle C in the %s clef", (clef, position) => {
  expect(readStave(["~C4"], { clef }).notes[0]!.position).toBe(position);
});

// Unreadable pitches are left out of the choice, so "~H" decides like an empty stave.
test("without a clef, low notes get the bass clef and the others the treble", () => {
  const glyphOf = (pitches: string) => readStave(pitches.split(" "), {}).clef.glyph;
  expect([glyphOf("~C2 ~G3"), glyphOf("~B3 ~A4"), glyphOf("~H")]).toEqual(["fClef", "gClef", "gClef"]);
});

// The label has a true minus sign, not a hyphen.
test("a deviation without a sign of its own, and a pitch nobody can read, are written above the note", () => {
  expect(readStave(["~A4-31", "~H4", "~A4"], {}).notes.map((note) => note.label)).toEqual([
    "−31",
    "~H4?",
    undefined,
  ]);
});
