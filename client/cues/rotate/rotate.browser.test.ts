/*
 * Runs rotate cues in a browser and compares the angle written on the rotation's wrapper with the
 * one expected after so many seconds. It covers lists, patterns and endless turning, then pausing,
 * the pivot, and corrections of the phase.
 */
import { expect, test } from "vitest";
import { pass, seeAt, testInOwnTime } from "../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import "./rotate.ts";

testInOwnTime();

const rect = (cue: string) => `<rect id="a" data-velmora="${cue}" x="100" y="60" width="40" height="20"/>`;
/**
 * Reads the angle as written, not wrapped, so that full turns and their direction show, as in
 * -450.
 */
const angle = () => {
  const { transform } = document.querySelector<SVGGElement>(".velmora-anim-rotate")!.style;
  return Math.round(Number.parseFloat(transform.slice("rotate(".length)) * 10) / 10;
};

// In the first row 90 is held from 1 to 1.5 s, and 180 is reached at 2.5 s and left at once. From
// 350 to 10 the way is 20 degrees, of which inQuad has done a quarter at half time: 355.
test.each<[cue: string, angles: Record<number, number>]>([
  ["rotate([0, 90, 180])", { 0: 0, 0.5: 45, 1: 90, 1.25: 90, 1.75: 135, 2.5: 180, 3: 90, 3.5: 0 }],
  ["rotate([0, 90, 0], hold:0)", { 0.5: 45, 1: 90, 1.5: 45, 2: 0, 2.5: 45 }],
  ["rotate([350, 10], hold:0, ease:inQuad)", { 0: 350, 0.5: 355, 1: 10 }],
  ["rotate([0, 90, 180], mode:once, hold:0)", { 2: 180, 3: 180 }],
  ["rotate([0, 90, 180], mode:once, hold:0, pauseOnExit:0)", { 1.9: 171, 3: 0 }],
  [
    "rotate([10, 20, 30], mode:alternate, interp:step, hold:9)",
    { 0.5: 10, 1.5: 20, 2.5: 30, 3.5: 30, 4.5: 20 },
  ],
  ["rotate(Pseq(0, 90, 2), hold:0)", { 1: 90, 2: 0, 3: 90, 4: 90, 9: 90 }],
  [
    "rotate(Pseq([20, 90], 2), dur:Pseq([1, 3], inf), hold:0)",
    { 0: 20, 1: 90, 2.5: 55, 4: 20, 5: 90, 9: 90 },
  ],
  ["rotate([0, 90], dur:[1, 3], hold:0)", { 1: 90, 2.5: 45, 4: 0, 4.5: 45 }],
  ["rotate(90, hold:0)", { 0: 0, 0.5: 45, 1: 90, 7: 90 }],
  ["rotate(dir:-1, dur:4)", { 1: -90, 5: -450 }],
  ["rotate(dur:2, loop:1)", { 1: 180, 5: 360 }],
])("%s", async (cue, angles) => {
  await openScore(rect(cue));
  expect(await seeAt(angles, angle)).toEqual(angles);
});

// The rest at 90 runs from 1 to 3 s. Paused at 1.5, it has 1.5 s left: 1.4 s later the angle is
// still 90, and after 0.6 more the next turn is half done. Each of the four steps takes 3 s, turn
// and rest, hence 0.5 / 3 in the phase.
test("a pause keeps what is left of a rest, and another page can carry the list on", async () => {
  await openScore(rect("rotate([0, 90, 180, 270], hold:2)"));
  const run = () => velmoraAnimRegistry["a"]!.cfg._anim!;
  await pass(1.5);
  run().pause();
  await pass(5);
  run().play();
  await pass(1.4);
  expect(angle()).toBe(90);
  await pass(0.6);
  expect(angle()).toBe(135);
  const list = run();
  if (list.kind !== "list") throw new Error("no list");
  expect(list.getPhase()).toBeCloseTo((2 + 0.5 / 3) / 4);
  list.setPhase((3 + 0.5 / 3) / 4);
  expect(angle()).toBe(225);
  await pass(0.5);
  expect(angle()).toBe(270);
});

// The second middle is at 49, 10, both below the limit of 50. In the third, the middle 20, 10 is
// turned to -10, 20 and then shifted by 200, 100.
test.each([
  ["its own middle", 'x="100" y="60"', "120px 70px"],
  ["the origin it is drawn around", 'x="29" y="0" transform="scale(1)"', "0px 0px"],
  [
    "its middle where its own transform has put it",
    'transform="translate(200 100) rotate(90)"',
    "190px 120px",
  ],
])("an element turns about %s", async (_, place, pivot) => {
  await openScore(`<rect data-velmora="rotate(dur:2)" ${place} width="40" height="20"/>`);
  await pass(0.1);
  expect(document.querySelector<SVGGElement>(".velmora-anim-rotate")!.style.transformOrigin).toBe(pivot);
});

// The first run ends at 360 and the second goes on from there. At the correction it stands at 540;
// 0.5 s add 90, and it must still stop at 720.
test("a wheel that is started again makes all its rounds, also when another page corrects it", async () => {
  await openScore(rect("rotate(dur:2, loop:1)"));
  const { cfg } = velmoraAnimRegistry["a"]!;
  await pass(3);
  cfg._start();
  await pass(1);
  if (cfg._anim?.kind !== "loop") throw new Error("no loop");
  cfg._anim.setPhase(0.5, { round: 1 });
  expect(await seeAt({ 0.5: 630, 3: 720 }, angle)).toEqual({ 0.5: 630, 3: 720 });
});
