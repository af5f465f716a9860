import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { makeTestRun } from "../animationForTests.ts";
import "../arming/arming.ts";
import type { LabelStyle } from "../animCfg.ts";
import { defineElementCue } from "../elementCue.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import { createHitLabel, hitLabels, labelOf } from "./hitLabels.ts";

const style = { anchorMode: "pathStart", color: "cyan", sizeMode: "fixed" } as const;
defineElementCue("cueRotate", {
  manners: { label: style },
  plan: () => ({ mode: "" }),
  begin: makeTestRun,
});

beforeEach(() => replaceDrawingScope(makeScope()));
afterEach(() => {
  vi.useRealTimers();
  replaceDrawingScope(null);
});

function tap(uid: string): void {
  const { hit } = labelOf(uid)!;
  for (const type of ["pointerdown", "pointerup"])
    hit.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1 }));
}

const states = () => Object.values(velmoraAnimRegistry).map(({ uid, cfg }) => `${uid} ${cfg._armState}`);

test.each<[pauses: number[], hits: number]>([
  [[], 1],
  [[400], 2],
  [[299], 0],
  [[200, 200], 0],
  [[200, 400], 1],
])("taps with pauses of %j ms make %i single ones", async (pauses, hits) => {
  await openScore('<rect id="a" width="20" height="20" data-velmora="rotate(init:armed)"/>');
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  const heard: unknown[] = [];
  document.addEventListener("velmora-hit", (event) => heard.push((event as CustomEvent).detail));
  tap("a");
  for (const pause of pauses) {
    vi.advanceTimersByTime(pause);
    tap("a");
  }
  vi.advanceTimersByTime(299);
  const before = heard.length;
  vi.advanceTimersByTime(1);
  expect(heard).toEqual(Array(hits).fill({ kind: "rotate", uid: "a" }));
  expect(before).toBe(Math.max(0, hits - 1));
});

test("a tap stops a moon without its planet", async () => {
  const moon = '<rect id="moon" width="20" height="20" data-velmora="rotate(init:armed)"/>';
  await openScore(`<g id="planet" data-velmora="rotate(init:armed)">${moon}</g>`);
  vi.useFakeTimers();
  tap("moon");
  vi.runAllTimers();
  expect(states().sort()).toEqual(["moon running", "planet armed"]);
});

const SHAPES = `<rect width="20" height="20"/><rect x="100" y="20" width="60" height="10"/>`;
test.each<[what: string, content: string, anchorMode: LabelStyle["anchorMode"], x: number, y: number]>([
  ["begins with a group's largest shape", SHAPES, "pathStart", 100, 20],
  ["lies across from there", SHAPES, "pathMidPoint", 160, 30],
  ["begins with a path", '<path d="M10 50 h100 v100"/>', "pathStart", 10, 50],
  ["is half of a path's way", '<path d="M10 50 h100 v100"/>', "pathMidPoint", 110, 50],
  ["is the middle", SHAPES, "center", 80, 15],
])("the label's place %s, and goes along as that moves", async (_, content, anchorMode, x, y) => {
  const svg = await openScore(`<g id="a">${content}</g>`);
  const group = svg.querySelector<SVGGElement>("#a")!;
  const { area } = createHitLabel(group, "rotate", "a", { ...style, anchorMode });
  for (const moved of [0, 200]) {
    group.setAttribute("transform", `translate(${moved} 0)`);
    await runFrame(moved);
    // Percent of a drawing that is 1000 wide and 100 high.
    const { left, top } = area.style;
    expect([Number.parseFloat(left) * 10, Number.parseFloat(top)].map(Math.round)).toEqual([x + moved, y]);
  }
});

test("labels go with their drawing, and stay when their cue fires", async () => {
  const svg = await openScore('<rect id="a" width="20" height="20" data-velmora="rotate(init:armed)"/>');
  const { hit } = labelOf("a")!;
  const { fireCue } = await import("../../engine/fireCue.ts");
  fireCue("rotate(init:armed)", { element: svg.querySelector("#a") });
  expect(labelOf("a")?.hit).toBe(hit);
  replaceDrawingScope(null);
  expect([hitLabels.length, hit.isConnected]).toEqual([0, false]);
});
