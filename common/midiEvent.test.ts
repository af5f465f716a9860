/*
 * Runs tables of raw MIDI bytes and of written specs against their expected results, null
 * included.
 */
import { expect, test } from "vitest";
import { parseMidiSpec, readMidi, specToString } from "./midiEvent.ts";

// The low four bits of the status count channels from zero, so 0x9f is channel 16. A note-on of
// value 0 is a release.
test.each([
  [[0x90, 60, 90], { kind: "note", ch: 1, num: 60, value: 90, on: true }],
  [[0x9f, 60, 0], { kind: "note", ch: 16, num: 60, value: 0, on: false }],
  [[0x80, 60, 40], { kind: "note", ch: 1, num: 60, value: 40, on: false }],
  [[0xb1, 64, 63], { kind: "cc", ch: 2, num: 64, value: 63, on: false }],
  [[0xb1, 64, 64], { kind: "cc", ch: 2, num: 64, value: 64, on: true }],
  [[0xc0, 5], { kind: "pc", ch: 1, num: 5, value: 0, on: true }],
  [[0xf8], null],
])("the bytes %j", (bytes, event) => {
  expect(readMidi(bytes)).toEqual(event);
});

test.each([
  ["note60", { kind: "note", num: 60, ch: null }],
  ["cc64@1", { kind: "cc", num: 64, ch: 1 }],
  ["'P : 3 @ 16'", { kind: "pc", num: 3, ch: 16 }],
  ["note128", null],
  ["cc1@17", null],
  ["pedal", null],
  [undefined, null],
])("the key that %s asks for", (text, spec) => {
  const read = parseMidiSpec(text);
  expect(read).toEqual(spec);
  // `'P : 3 @ 16'` is written back as `pc3@16`, which must read the same.
  if (read) expect(parseMidiSpec(specToString(read))).toEqual(spec);
});
