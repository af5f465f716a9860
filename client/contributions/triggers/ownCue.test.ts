import { expect, test } from "vitest";
import { asOwnCue } from "./ownCue.ts";

test.each([
  ["audio(src:a)", "audio(src:a, uid:trigger-7)"],
  ["synth(uid:trigger-synth-preview, freq:9)", "synth(uid:trigger-synth-7, freq:9)"],
  ["audioImpulse(path:a) osc(addr:b)", "audioImpulse(path:a, uid:trigger-impulse-7) osc(addr:b)"],
  ["audio(src:a, uid:bells)", "audio(src:a, uid:bells)"],
  ["rotate(90)", "rotate(90)"],
])("%s becomes a contribution's own", (written, own) => {
  expect(asOwnCue(written, "7")).toBe(own);
});

test("a contribution without a waveform has none by a cue written by hand either", () => {
  expect(asOwnCue("audio(src:a, uid:bells)", "7", true)).toBe("audio(src:a, uid:bells, waveform:none)");
});
