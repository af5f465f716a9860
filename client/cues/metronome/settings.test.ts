import { expect, test } from "vitest";
import type { CueOf } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { readMetronome } from "./settings.ts";

test.each([
  [
    "metro()",
    { bpm: 120, perBar: 4, visual: "circle", colour: "red", size: 50, hidesCue: true, clicks: false },
  ],
  ["metro(bpm:0, beats:0)", { bpm: 120, perBar: 4 }],
  [
    "metro(bpm:-3, beats:0.5, showcount:0, hideTrigger:0)",
    { perBar: 1, showsNumber: false, hidesCue: false },
  ],
  ["metro(bpm:90, bpm:999999, audio:true, osc:1)", { bpm: 6000, clicks: true, tellsBeats: true }],
  [
    "metro(visual:Hex, color:teal, hold:2.5, position:Scrolling)",
    { visual: "hex", colour: "teal", holdMs: 2500, scrolls: true },
  ],
])("%s", (text, expected) => {
  expect(readMetronome(parseCueToAST(text) as CueOf<"cueMetronome">)).toMatchObject(expected);
});
