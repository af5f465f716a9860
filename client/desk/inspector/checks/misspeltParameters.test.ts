import { expect, test } from "vitest";
import { misspeltParameters } from "./misspeltParameters.ts";

const help = { parameters: { cueSynth: ["freq", "dur", "wave", "pan", "oscaddr", "uid"] }, pages: {} };

test.each([
  ["synth(frq:440, dru:1)", ["frq → freq at 6", "dru → dur at 15"]],
  ["synth(uid:x, wwave:sine, oscAddr:a)", ["wwave → wave at 13"]],
  ["synth(uid:x, trig:playhed)", ["playhed → playhead at 18"]],
  ["synth(trig:playhead) ", []],
  ["synth(env:{dru:1}, freq:Pseq(1, 2), loudness:1)", []],
])("%s", (cue, slips) => {
  const found = misspeltParameters(cue, "cueSynth", help);
  expect(found.map(({ name, meant, at }) => `${name} → ${meant} at ${at}`)).toEqual(slips);
});
