/*
 * Pins down the texts that performers read, from the written cue to the finished line. Cues are
 * parsed by the real parser, so that patterns and random values arrive as the nodes the formatters
 * have to handle.
 */
import { expect, test } from "vitest";
import type { CueParams } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import {
  formatAudioFileOverlay,
  formatAudioImpulseOverlay,
  formatAudioPoolOverlay,
  parseOverlayLevel,
} from "./boxTexts.ts";
import { buildAudioInfoDetails, buildAudioInfoHeader } from "./waveformTexts.ts";

test("a cue says how much of it is told", () => {
  for (const value of [undefined, null, "yes", 3, "FULL", true]) expect(parseOverlayLevel(value)).toBe(2);
  // Case does not count, and neither does whether a value comes as text, number or boolean.
  // Numbers below 0 also tell nothing.
  for (const value of ["Off", -1, 0, false, "none"]) expect(parseOverlayLevel(value)).toBe(0);
  for (const value of ["brief", 1, "1"]) expect(parseOverlayLevel(value)).toBe(1);
});

test.each([
  ["audio(src:bowl.wav, amp:0.5, loop:1, fadeIn:2)", "audioFile | bowl.wav | amp:0.5 | fadeIn:2"],
  [
    "audio(src:a.wav, speed:Pseq(1, 0.333, 4), pan:rand(-1, 1))",
    "audioFile | a.wav | speed:Pseq[1,0.33]×4 | pan:rand(-1,1)",
  ],
  ["audioPool(path:bells, mode:shuffle, amp:1, poly:3)", "audioPool | bells | amp:1 | poly:3"],
  [
    "audioImpulse(path:rain, rate:0.125, jitter:0.5, poly:6, lifetime:region)",
    "audioImpulse | rain | rate:0.125 | jitter:0.5 | life:region",
  ],
])("%s reads %s", (text, told) => {
  const { type, params } = parseCueToAST(text) as { type: string; params: CueParams };
  // The parsed type picks the formatter; a cue of another kind would find none and fail at the
  // call.
  const format = {
    cueAudio: formatAudioFileOverlay,
    cueAudioPool: formatAudioPoolOverlay,
    cueAudioImpulse: formatAudioImpulseOverlay,
  }[type]!;
  expect(format(params, 2)).toBe(told);
  // The brief text has to be the first two pieces of the full one, heading and file.
  expect(format(params, 1)).toBe(told.split(" | ").slice(0, 2).join(" | "));
});

test("a waveform names its object, who plays it, and what is unusual about it", () => {
  const object = { audioObjectType: "audio", audioObjectLabel: "intro", filename: "pool/bowl.wav" };
  expect(buildAudioInfoHeader({ ...object, playbackClients: ["A", "B"] })).toBe(
    "audio [INTRO] → A, B - bowl.wav",
  );
  // `amp`, `speed` and `pan` are at their usual values and vanish, while a loop of 0 reads as
  // endless.
  const sound = { amp: 1, loop: 0, speed: 1, pan: 0, fadeIn: 0.5 };
  expect(buildAudioInfoDetails({ ...sound, filename: "bowl.wav", poly: 0 })).toBe(
    "bowl.wav | loop:inf | fade-in:0.5s | poly:inf",
  );
  expect(buildAudioInfoDetails({ amp: 0.5 })).toBe("amp:0.5");
  const pan = { type: "funcCall", name: "rand", args: [-1, 1] } as const;
  expect(buildAudioInfoDetails({ pan })).toBe("pan:rand(-1,1)");
});
