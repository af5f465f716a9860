/*
 * Sets and removes extent in the text of single cues, where neither a quoted "extent:3," nor the
 * commas inside [1,2] and rand(1,3) may be taken for the parameter or for its end.
 */
import { expect, test } from "vitest";
import { withParameter } from "./withParameter.ts";

test.each([
  ["audio(src:a.wav)", "12.5", "audio(src:a.wav, extent:12.5)"],
  ["audio(src:a.wav, extent: 90 , loop:0)", "12", "audio(src:a.wav, extent:12 , loop:0)"],
  ['audio(src:"extent:3, b.wav", extent:90)', "12", 'audio(src:"extent:3, b.wav", extent:12)'],
  ["audioPool(path:a, speed:[1,2], extent:rand(1,3))", null, "audioPool(path:a, speed:[1,2])"],
  ["synth(extent:90, freq:220)", null, "synth(freq:220)"],
  ["synth()", "5", "synth(extent:5)"],
])("%s with an extent of %s", (cue, value, expected) => {
  expect(withParameter(cue, "extent", value)).toBe(expected);
});
