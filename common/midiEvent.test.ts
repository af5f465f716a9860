import { expect, test } from "vitest";
import { readMidi } from "./midiEvent.ts";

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
