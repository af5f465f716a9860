/*
 * Checks the numbers that a cue's text turns into, and how a look is sampled. Each text is parsed
 * and evaluated against one fixed look, with every random draw at 0.5, so that the results are
 * exact.
 */
import { expect, test } from "vitest";
import type { CueOf } from "../../parser/ast.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { sampleLook } from "../../score/visualSample.ts";
import { oscArguments } from "./oscArguments.ts";

/**
 * The box is 50 of 500 wide, and 0.316 is the root of that 0.1; its height gives the root of 0.04,
 * 0.2.
 */
const frame = { left: 100, top: 50, width: 500, height: 500 };
const look = { box: { left: 200, top: 340, width: 50, height: 20 }, transform: "", opacity: 1, fill: "none" };

/**
 * An area of 1000 gives a density of 991 / 2491 = 0.398.
 */
function argumentsOf(text: string): number[] {
  const cue = parseCueToAST(text) as CueOf<"cueOsc">;
  return oscArguments(cue.args, sampleLook(look, frame), 50 * 20, () => 0.5);
}

// irand counts both its ends: 48 + 0.5 * 25 = 60.5 is floored to 60.
test.each([
  ["osc(addr:voice, pitch:y)", [4, 0.4, 0, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:deg(5,3))", [1, 5, 3, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:hz(440))", [2, 440, 0, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:midi(60))", [3, 60, 0, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:0.7, amp:0.75)", [4, 0.7, 0, 0.75, 0.316, 0.398]],
  ["osc(addr:voice, pitch:rand(0,1))", [4, 0.5, 0, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:midi(irand(48,72)))", [3, 60, 0, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:deg(irand(0,6),3))", [1, 3, 3, 0.316, 0.316, 0.398]],
  ["osc(addr:voice, pitch:x, env:height, root:48)", [0, 0, 0, 0.316, 0.2, 0.398, 48]],
])("%s", (text, expected) => {
  expect(argumentsOf(text)).toEqual(expected);
});

test("a look is read from the element's own transform and fill", () => {
  const turned = { ...look, transform: "translate(10,20) rotate(-90) scale(2)", fill: "rgb(255, 0, 0)" };
  expect(sampleLook(turned, frame)).toMatchObject({ rotation: 0.75, scale: 1, fill: 0.726 });
  expect(sampleLook({ ...look, transform: "scale(-0.5)" }, frame)).toMatchObject({ scale: 0.5, fill: 0 });
});
