import { expect, test } from "vitest";
import { pass, testInOwnTime } from "../../animation/animationForTests.ts";
import { resetAllAnimations } from "../../animation/resets.ts";
import { unregisterSingleCue } from "../../engine/registerCue.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import "../o2p/o2p.ts";
import "../rotate/rotate.ts";
import "./draw.ts";

testInOwnTime();

/** The box of the ink, in the drawing's units. */
const inked = () => {
  const ink = document.querySelector<SVGGElement>(".velmora-draw");
  if (!ink) return null;
  const { width, height } = ink.getBBox();
  return [Math.round(width), Math.round(height)];
};
const ARM = (cue: string) =>
  `<g data-velmora="rotate(dur:4)"><rect x="200" y="48" width="80" height="4"/>
    <circle id="pen" data-velmora="${cue}" cx="210" cy="50" r="4" fill="red"/></g>`;

test("a pen on a turning arm draws a circle once, and starts anew when all goes back to its start", async () => {
  await openScore(ARM("draw(width:3)"));
  await pass(5);
  expect(inked()).toEqual([60, 60]);
  expect(document.querySelector<SVGGElement>(".velmora-draw")!.style.stroke).toBe("rgb(255, 0, 0)");
  const points = () => document.querySelector(".velmora-draw path")!.getAttribute("d")!.length;
  await pass(8);
  const full = points();
  await pass(8);
  expect(points()).toBe(full);
  resetAllAnimations();
  await pass(2);
  expect(inked()![1]).toBeLessThan(31);
  unregisterSingleCue(document.getElementById("pen"));
  expect(inked()).toBeNull();
});

test("a pen that goes along a path leaves its ink where it has been", async () => {
  await openScore(`<path id="way" d="M100 20 H300"/>
    <circle data-velmora="draw() o2p(path:way, dur:4)" cx="100" cy="20" r="4"/>`);
  await pass(5);
  expect(inked()![0]).toBeGreaterThan(180);
});

test("a line stays whole where another cue fires on its pen", async () => {
  await openScore(`<path id="way" d="M100 20 H300"/>
    <circle data-velmora="draw() o2p(path:way, dur:4, trig:auto) rotate(dur:2, trig:playhead)" cx="100" cy="20" r="4"/>`);
  await pass(1);
  play(90, 110);
  await pass(1);
  const lines = [...document.querySelectorAll(".velmora-draw path")].map((path) => path.getAttribute("d")!);
  expect(lines.join("").match(/M/g)).toHaveLength(1);
});

test("ink that the playhead has begun goes when it is back before the pen", async () => {
  await openScore(ARM("draw(trig:playhead)"));
  await pass(1);
  expect(inked()).toBeNull();
  play(150, 260);
  await pass(2);
  expect(inked()).not.toBeNull();
  jump(20);
  expect(inked()).toBeNull();
});

test("ink goes with the way that it shows, once the playhead is back before that", async () => {
  await openScore(`<path id="way" d="M100 20 H300"/>
    <circle data-velmora="draw() o2p(path:way, dur:4, trig:playhead)" cx="100" cy="20" r="4"/>`);
  play(90, 110);
  await pass(2);
  expect(inked()![0]).toBeGreaterThan(80);
  jump(20);
  expect(inked()).toEqual([0, 0]);
});

test("who joins behind the place of a pen sees its ink from then on", async () => {
  await openScore(ARM("draw(trig:playhead)"));
  jump(300);
  await pass(2);
  expect(inked()).not.toBeNull();
});
