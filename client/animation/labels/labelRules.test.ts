import { expect, test } from "vitest";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { type AnimCfg, readCommonArguments } from "../animCfg.ts";
import { newCourse } from "../course.ts";
import { isLabelled, isLabelShown } from "./labelRules.ts";

const style = { anchorMode: "center", color: "red", sizeMode: "fixed" } as const;
const args = (written: string) => {
  const cue = parseCueToAST(`rotate(${written})`);
  return cue?.type === "cueRotate" ? cue.args : [];
};
const cfg = (written: string, more: Partial<AnimCfg> = {}) => {
  const common = readCommonArguments(args(written));
  return { ...common, ...newCourse(common._waitsAs), label: style, ...more } as AnimCfg;
};

test.each<[what: string, cfg: AnimCfg, isLabelled: boolean]>([
  ["nothing to do with it", cfg("dur:1"), false],
  ["armed", cfg("init:armed"), true],
  ["armed, of a kind without labels", cfg("init:armed", { label: null }), false],
  ["states to switch", cfg("toggleStates:[idle, claimed]"), true],
  ["states to switch, but a ghost", cfg("toggleStates:[idle, claimed], init:ghost"), false],
  ["OSC", cfg("osc:1"), false],
  ["OSC, of a kind that marks it", cfg("osc:1", { label: { ...style, marksOsc: true } }), true],
])("%s: labelled %s", (_, cfg, expected) => {
  expect(isLabelled(cfg)).toBe(expected);
});

const drawn = { display: "", visibility: "", opacity: "" };
test.each<[what: string, cfg: AnimCfg, own: Partial<typeof drawn>, isOnScore: boolean, isShown: boolean]>([
  ["waits for its cue", cfg("init:armed, trig:playhead"), { opacity: "0" }, true, false],
  ["waits on a page", cfg("init:armed, trig:playhead"), { opacity: "0" }, false, true],
  ["can be started", cfg("init:armed"), { opacity: "0.7" }, true, true],
  ["has been reset for good", cfg("init:armed", { _armState: "idle" }), {}, true, false],
  ["will appear", cfg("dur:1", { _fadeIn: 1 }), {}, true, false],
  ["has appeared", cfg("dur:1", { _fadeIn: 1, _fadeInTriggered: true }), {}, true, true],
  ["is hidden", cfg("osc:1"), { opacity: "0" }, true, false],
  ["is faint", cfg("osc:1"), { opacity: "0.1" }, true, true],
])("%s", (_, cfg, own, isOnScore, isShown) => {
  expect(isLabelShown(cfg, { ...drawn, ...own }, isOnScore)).toBe(isShown);
});
