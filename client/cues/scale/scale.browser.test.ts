/*
 * Checks in a real browser that scale cues reach the right sizes at the right times. Most cases
 * open a score with one rectangle, let time pass and compare the wrapper's transform with a table.
 * A last test drives both sides by signals and then takes the drawing away.
 */
import { expect, test } from "vitest";
import { pass, seeAt, testInOwnTime } from "../../animation/animationForTests.ts";
import { set } from "../../control/paramBus.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { handleStopCue } from "../../engine/stopCue.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import "./scale.ts";

testInOwnTime();

const rect = (cue: string) => `<rect id="a" data-velmora="${cue}" x="100" y="60" width="40" height="20"/>`;
/**
 * Browsers write equal sides as a single number, so a missing second one takes the first. Two
 * decimals are kept and closing zeros dropped: 1.50 reads as 1.5.
 */
const size = () => {
  const { transform } = document.querySelector<SVGGElement>(".velmora-anim")!.style;
  const [, x, y = x] = /scale\(([\d.]+)(?:, ([\d.]+))?\)/.exec(transform) ?? [];
  return `${Number(x).toFixed(2)} ${Number(y).toFixed(2)}`.replace(/\.?0+\b/g, "");
};

// The keys are seconds and the values width and height.
test.each<[cue: string, sizes: Record<number, string>]>([
  [
    "scale([1, 1.5, 1], dur:2)",
    { 0: "1 1", 1: "1.25 1.25", 2: "1.5 1.5", 3: "1.25 1.25", 4: "1 1", 5: "1.25 1.25" },
  ],
  [
    "scale([1.5, 2], loop:1, hold:1)",
    { 0: "1.5 1.5", 0.5: "1.25 1.25", 1.5: "1.5 1.5", 2.5: "1.75 1.75", 9: "2 2" },
  ],
  ["scale(2, dur:4)", { 0: "1 1", 2: "1.5 1.5", 4: "2 2", 9: "2 2" }],
  ["scale(2, dur:follow(foot.t, 4, 2))", { 0: "1 1", 2: "1.5 1.5", 4: "2 2" }],
  [
    "scale([2, 3, 4], mode:alternate, interp:step, dir:-1)",
    { 0.5: "4 4", 1.5: "3 3", 2.5: "2 2", 3.5: "3 3" },
  ],
  ["scale(x:[1, 2], y:[1, 3, 5, 7], interp:step)", { 0.5: "2 3", 1.5: "1 5", 2.5: "2 7", 3.5: "1 1" }],
  ["scale(x:[2, 3], interp:step)", { 0.5: "2 2", 1.5: "3 3" }],
  ["scale(y:[2, 3], interp:step)", { 0.5: "1 2", 1.5: "1 3" }],
  ["scale(x:Pseq(2, 3, 9), y:[5, 6], interp:step)", { 0.5: "2 5", 1.5: "3 6" }],
  ["scale([7, 7, 7], interp:step)", { 0.5: "7 7", 9: "7 7" }],
  ["scale(dur:2)", { 1: "1.25 1.25", 2: "1.5 1.5", 3: "1.25 1.25", 4: "1 1" }],
  ["scale(dur:2, mode:loop, dir:-1)", { 1: "1.25 1.25", 1.5: "1.13 1.13", 2.5: "1.38 1.38" }],
])("%s", async (cue, sizes) => {
  await openScore(rect(cue));
  expect(await seeAt(sizes, size)).toEqual(sizes);
});

test("a side follows its signal from the first moment, and springs back", async () => {
  set("hand.t", 0.5);
  await openScore(
    rect("scale(sx:follow(hand.t), sy:follow(foot.t, 1, 3), decay:1, ease:linear, trig:playhead)"),
  );
  // The width has the usual range, so 0.5 gives 0.1 + 0.5 * 2.9 = 1.55. The height has heard
  // nothing yet and stands at the lower end of its range, 1.
  expect(size()).toBe("1.55 1");
  // It has no end of its own.
  handleStopCue("cueStop");
  set("foot.t", 1);
  expect(size()).toBe("1.55 3");
  await pass(0.5);
  // Halfway through a linear decay of 1 second, half of the excess is left: the height goes from 3
  // to 2.
  expect(size()).toBe("1.27 2");
  await pass(1);
  expect(size()).toBe("1 1");

  replaceDrawingScope(null);
  // A binding that outlived the drawing would resize the element on this value and ask for its
  // wrapper again.
  set("foot.t", 0.5);
  expect(document.querySelector(".velmora-anim")).toBeNull();
});
