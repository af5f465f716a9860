/*
 * Reads pitches from text and checks their spelling and MIDI number together, then what is refused
 * and the frequency between two keys.
 */
import { expect, test } from "vitest";
import { formatPitchName, midiToFreq, parsePitch, pitchToMidi } from "./pitch.ts";

// For "~b-1-25" the octave is -1 and the cents -25: (-1 + 1) * 12 + 11 - 0.25 = 10.75.
test.each([
  ["~A4", "A4", 69],
  ["~Eb5", "Eb5", 75],
  ["C#3", "C#3", 49],
  ["~A4+50", "A4+50", 69.5],
  ["~b-1-25", "B-1-25", 10.75],
  ["~Cb4", "Cb4", 59],
  ["61", "C#4", 61],
  ["~m63.5", "Eb4+50", 63.5],
])("%s is %s, MIDI %f", (text, name, midi) => {
  const pitch = parsePitch(text)!;
  expect([formatPitchName(pitch), pitchToMidi(pitch)]).toEqual([name, midi]);
});

test.each(["", "~H4", "~A", "~60", "A4 B4", "rest"])("%o is no pitch", (text) => {
  expect(parsePitch(text)).toBeUndefined();
});

test("a quarter-tone above concert A", () => {
  expect(midiToFreq(69.5)).toBeCloseTo(452.893, 3);
});
