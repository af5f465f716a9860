/*
 * Pins which parameter names and trig values count as slips, and the index at which each is
 * reported.
 */
import { expect, test } from "vitest";
import { readStrictly } from "../../../parser/parseCue.ts";
import { misspeltParameters } from "./misspeltParameters.ts";

// In the first row, “synth(” takes 6 characters and “frq:440, ” another 9, so the second slip is
// at 15.
test.each([
  ["synth(frq:440, dru:1)", ["frq → freq at 6", "dru → dur at 15"]],
  ["synth(uid:x, wwave:sine, oscAddr:a)", ["wwave → wave at 13"]],
  ["synth(uid:x, trig:playhed)", ["playhed → playhead at 18"]],
  ["synth(trig:playhead) ", []],
  [
    "rotate(90, durr:2, sync:0, toggleState:[a, b])",
    ["durr → dur at 11", "toggleState → toggleStates at 27"],
  ],
  ["display(dev:follow(fader1.t), dec:0)", []],
  ["synth(env:{dru:1}, freq:Pseq(1, 2), loudness:1)", []],
])("%s", (cue, slips) => {
  const found = misspeltParameters(cue, readStrictly(cue).tree.type);
  expect(found.map(({ name, meant, at }) => `${name} → ${meant} at ${at}`)).toEqual(slips);
});
