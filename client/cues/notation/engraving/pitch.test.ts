/*
 * Checks how pitch text is read, named and turned into numbers, and how pitches are written for
 * transposing instruments.
 */
import { expect, test } from "vitest";
import { readKey, readTransposition, transposeFrom } from "./key.ts";
import { formatPitchName, midiToFreq, parsePitch, pitchToMidi } from "./pitch.ts";

// In "~b-1-25" the first minus belongs to the octave and the second to the cents: 11 - 0.25 =
// 10.75.
test.each([
  ["~A4", "A4", 69],
  ["~Eb5", "Eb5", 75],
  ["C#3", "C#3", 49],
  ["~A4+50", "A4+50", 69.5],
  ["~b-1-25", "B-1-25", 10.75],
  ["~Cb4", "Cb4", 59],
  ["61", "C#4", 61],
  ["m63.5", "Eb4+50", 63.5],
])("%s is %s, MIDI %f", (text, name, midi) => {
  const pitch = parsePitch(text)!;
  expect([formatPitchName(pitch), pitchToMidi(pitch)]).toEqual([name, midi]);
});

test.each(["", "~H4", "~A", "A4 B4", "rest"])("%o is no pitch", (text) => {
  expect(parsePitch(text)).toBeUndefined();
});

// Half a semitone above 69 is 440 * 2^(0.5 / 12).
test("a quarter-tone above concert A", () => {
  expect(midiToFreq(69.5)).toBeCloseTo(452.893, 3);
});

// Twelve semitones down shift no fifths, so C stays 0 and the 50 cents are kept.
test.each([
  ["Eb", "~Eb5", "Bb", "F5", -1],
  ["D", "~C#4", "F", "G#4", 3],
  ["F#", "~E#4", 2, "G4", -4],
  ["C", "~B3+50", -12, "B2+50", 0],
])(
  "in concert key %s, %s is written for transposition %s as %s",
  (key, text, transposition, written, writtenKey) => {
    const transposed = transposeFrom(readKey(key), readTransposition(transposition));
    expect([formatPitchName(transposed.transpose(parsePitch(text)!)), transposed.key]).toEqual([
      written,
      writtenKey,
    ]);
  },
);
