import { afterEach, beforeEach, expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { jump, openScore } from "../../engine/scoreForTests.ts";
import { cueState } from "../../state/cueState.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { registerForTests } from "../animationForTests.ts";
import "./objectTriggerCues.ts";
import { isProbeSource, unregisterProbeTargetsWithin } from "./probeTargets.ts";

const fired: string[] = [];
defineCue("cueOsc", { fire: (_cue, { element }) => void fired.push(element!.id) });

let now = performance.now();
beforeEach(() => {
  fired.length = 0;
  replaceDrawingScope(makeScope());
});
afterEach(() => replaceDrawingScope(null));

/** Lets the object, 10 px wide, stand at each of these places in the window, in px, one frame each. */
async function move(places: readonly number[], ms = 16): Promise<void> {
  for (const x of places) {
    document.getElementById("mover")!.style.translate = `${x * 2}px`;
    now += ms;
    await runFrame(now);
  }
}

const mover = '<rect id="mover" width="20" height="20"/>';
const target = (id: string, x: number, width: number, more = "") =>
  `<rect id="${id}" data-velmora="osc(addr:x, trig:mover${more})" x="${x * 2}" width="${width * 2}" height="20"/>`;

test.each<[what: string, places: number[], ms: number, fires: string[]]>([
  ["comes to rest on it", [0, 95, 96, 96], 16, ["a"]],
  ["comes again", [0, 100, 0, 0, 100], 1000, ["a", "a"]],
  ["passes over a thin one between two frames", [85, 105, 125], 16, ["a"]],
  ["jumps over it", [85, 105, 125], 4, []],
  ["stops just short of it, and goes on", [80, 89.9, 90.5, 95], 16, ["a"]],
])("an object that %s", async (_, places, ms, fires) => {
  await openScore(mover + target("a", 100, 0.5));
  await move(places, ms);
  expect(fired).toEqual(fires);
  expect(cueState.cues).toEqual([]);
});

test("each cue of an element is fired, and the one with `once` never again, also when the score is read anew", async () => {
  const svg = await openScore(mover + target("a", 100, 10) + target("b", 100, 10, ", once:1"));
  svg.querySelector("#a")!.setAttribute("data-velmora", "osc(addr:x, trig:mover) osc(addr:y, trig:mover)");
  const { assignCues } = await import("../../engine/scanCues.ts");
  await assignCues(svg);
  await move([0, 100]);
  await assignCues(svg);
  await move([100, 0, 0, 100], 1000);
  expect(fired.sort()).toEqual(["a", "a", "a", "a", "b"]);
});

test("a jump of the playhead, or a load, brings an object upon nothing", async () => {
  await openScore(mover + target("a", 100, 10));
  document.getElementById("mover")!.style.translate = "200px";
  await move([100, 0, 0, 100], 1000);
  expect(fired).toEqual(["a"]);
  await move([0, 0], 1000);
  document.getElementById("mover")!.style.translate = "200px";
  jump(500);
  await move([100, 100]);
  expect(fired).toEqual(["a"]);
});

test("what scrolls past with the object has not met it", async () => {
  await openScore(mover + target("a", 100, 1));
  await move([88]);
  for (let scrolled = 0; scrolled < 60; scrolled += 12) {
    document.getElementById("scrollStage")!.style.transform = `translateX(${-scrolled}px)`;
    await move([88]);
  }
  expect(fired).toEqual([]);
});

test("a page that is put away takes its targets along, and hidden ones meet nothing", async () => {
  const svg = await openScore(
    `${mover}<g style="display:none">${target("a", 0, 10)}</g>${target("b", 100, 10)}`,
  );
  await move([0, 1]);
  expect([fired, isProbeSource("mover")]).toEqual([[], true]);
  unregisterProbeTargetsWithin(svg);
  await move([100]);
  expect([fired, isProbeSource("mover")]).toEqual([[], false]);
});

test("what carries an object goes on unseen while something waits for that, under whatever name", async () => {
  await openScore(mover + target("a", 100, 10) + target("b", 300, 10));
  registerForTests(document.getElementById("mover")!, "o2p", { uid: "o2p_river" });
  registerForTests(document.getElementById("b")!, "o2p", { uid: "o2p_other" });
  expect(["o2p_river", "o2p_other"].map(isProbeSource)).toEqual([true, false]);
});
