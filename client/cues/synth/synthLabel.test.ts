/*
 * Checks the label and the colour of a synth together, one row for each cue text, with what sounds
 * now as an optional fourth entry. A marked part is put between asterisks, so that one string
 * shows both the wording and the mark.
 */
import { expect, test } from "vitest";
import { readSynth } from "./readForTests.ts";
import { type LiveValues, synthColour, synthLabel } from "./synthLabel.ts";

// `~A4+50` keeps its wording while `m60` is turned into 262Hz, and a list of one entry is labelled
// a chord but coloured as a single tone.
test.each<[string, string, string, LiveValues?]>([
  ["freq:440", "#33aa66", "sine | 440Hz"],
  ["freq:~A4+50, dur:0.25", "#33aa66", "sine | A4+50 | dur 0.25"],
  ["freq:m60, amp:0.1", "#33aa66", "sine | 262Hz | amp 0.100"],
  ["freq:[440]", "#33aa66", "sine | chord[440]"],
  ["freq:[~C4, ~E4]", "#6699ff", "sine | chord[~C4,~E4]"],
  ["freq:[~C4, ~E4]", "#6699ff", "sine | chord[262,330]", { pitch: [261.6, 329.6] }],
  [
    "freq:Pseq(220, 330, 440, inf)",
    "#ff9933",
    "sine | Pseq[220,*330*,440]×inf",
    { pitch: 330, pitchIndex: 1 },
  ],
  ["freq:Pseq(220, Prand(1, 2, 3), [5, 6], inf)", "#ff9933", "sine | Pseq[220,Prand(1,2)×3,[5,6]]×inf"],
  [
    "filter:{type:lp, freq:800, q:0.7}, env:{a:0.01, r:1.5}",
    "#33aa66",
    "sine | lp F:800 Q:.7 | env A:.01 R:1.5",
  ],
  ["freq:follow(fader1.p, 90, 300)", "#33aa66", "sine | fader1.p"],
  ["filter:{freq:Prand(100, 200, 3)}, amp:follow(fader1.t)", "#33aa66", "sine | lp Prand | amp fader1.t"],
  [
    "freq:~A4",
    "#33aa66",
    "sine | rest | amp 0.080 | → <b>Ann</b>, Bo",
    { pitch: "rest", amp: 0.08, playbackClients: ["<b>Ann</b>", "Bo"] },
  ],
])("synth(%s) is %s and says %s", (text, colour, label, live) => {
  const params = readSynth(text);
  // A label may be a lone string or a list of parts; `flat` makes a list of either.
  const parts = [synthLabel(params, "sine", live)].flat();
  expect(parts.map((part) => (typeof part === "string" ? part : `*${part.marked}*`)).join("")).toBe(label);
  expect(synthColour(params)).toBe(colour);
});
