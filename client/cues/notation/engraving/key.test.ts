/*
 * Checks that key signature and notes are transposed by the same interval.
 */
import { expect, test } from "vitest";
import { formatPitchName, parsePitch } from "../../../parser/pitch.ts";
import { readKey, readTransposition, transposeFrom } from "./key.ts";

// F# has 6 sharps and 2 semitones up add 2 fifths; 8 is above 6, so the key becomes -4 and E#
// turns into G.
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
