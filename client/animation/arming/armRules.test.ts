import { expect, test } from "vitest";
import { cueParameter } from "../../parser/cueParameter.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { type ArmEvent, type ArmState, nextArmState, readInit } from "./armRules.ts";

test.each<[from: ArmState, steps: [ArmEvent, ArmState | undefined][]]>([
  [
    "registered",
    [
      ["cue", "armed"],
      ["hit", "running"],
      ["hit", "paused"],
      ["cue", undefined],
      ["hit", "running"],
      ["ended", "armed"],
      ["ended", undefined],
      ["hit", "running"],
    ],
  ],
  [
    "registered",
    [
      ["hit", undefined],
      ["running", "running"],
      ["running", undefined],
      ["paused", "paused"],
    ],
  ],
  [
    "armed",
    [
      ["paused", undefined],
      ["cue", undefined],
      ["running", "running"],
    ],
  ],
  [
    "idle",
    [
      ["hit", undefined],
      ["running", undefined],
    ],
  ],
])("an armed animation that is %s", (from, steps) => {
  let state = from;
  for (const [event, next] of steps) {
    expect([event, nextArmState(state, event)]).toEqual([event, next]);
    state = next ?? state;
  }
});

test.each<[init: string, trig: string, state: ArmState, opacity: number | null, fade: number | undefined]>([
  ["show", "playhead", "running", null, 0],
  ["fadein", "playhead", "running", null, 0],
  ["hide", "auto", "registered", 0, 0],
  ["ghost", "auto", "armed", 0.3, 0],
  ["armed", "auto", "armed", 0.7, 0.3],
  ["armed", "playhead", "registered", 0.7, 0.3],
  ["armed(1.5)", "osc", "armed", 1, 0.3],
  ["armed(-0.2, 2)", "midi", "registered", 0, 2],
])("init:%s of a cue with trig:%s", (init, trig, _waitsAs, _armOpacity, _armFade) => {
  const cue = parseCueToAST(`rotate(init:${init})`)!;
  expect(readInit(cueParameter(cue, "init") as string, trig)).toMatchObject({
    _waitsAs,
    _armOpacity,
    _armFade,
  });
});

test.each([
  ["fadein()", 1],
  ["fadein(3)", 3],
  ["fadein(0)", 0],
  ["hide", undefined],
])("init:%s fades in", (init, seconds) => {
  const cue = parseCueToAST(`rotate(init:${init})`)!;
  expect(readInit(cueParameter(cue, "init") as string, "auto")._fadeIn).toBe(seconds);
});
