/*
 * Sets up the top bar's fields and buttons, puts four objects in known places and checks where a
 * click or a typed number takes them. The bar is made once, with its listeners, while project,
 * score and objects are made anew for each test.
 */
import { beforeAll, beforeEach, expect, test } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { setEditMode } from "../editMode.ts";
import { select } from "../selection.ts";
import { type AudioObject, audioObjects } from "./audioObjects.ts";
import { initPlaceControls } from "./placeControls.ts";

openLineForTests();

const BAR = `
  <span id="audio-pos-cluster"><input id="audio-pos-x" type="number"><input id="audio-pos-y" type="number"></span>
  <span id="audio-align-cluster">
    <button id="btn-align-top"></button><button id="btn-align-mid"></button><button id="btn-dist-x"></button>
  </span>`;
/**
 * For each object x, y and height.
 */
const places = {
  one: [0, 40, 104],
  two: [10.4, 10, 52],
  three: [90, 25, 104],
  four: [300, 25, 104],
} as const;

const bar = document.createElement("div");
bar.innerHTML = BAR;

beforeAll(() => {
  // The controls look up their elements when they are set up, so the bar has to be in the document
  // by then.
  document.body.append(bar);
  initPlaceControls();
});

beforeEach(async () => {
  project.currentProject = crypto.randomUUID();
  await reachMoment("opening");
  await openScore("");
  // It is the same element as before, so its listeners are kept.
  document.body.append(bar);
  for (const [id, [x, y, height]] of Object.entries(places)) {
    const object: AudioObject = {
      id,
      kind: "audioObject",
      scope: "local",
      createdAt: 0,
      updatedAt: 0,
      waveform: { height },
      placement: { space: "score", x, y },
      trigger: { type: "synth" },
    };
    audioObjects.put(object);
  }
  setEditMode(true);
  select(...Object.keys(places));
  await runFrame(0);
});

const all = (axis: "x" | "y") => audioObjects.items().map(({ placement }) => placement[axis]);
const click = (id: string) => document.getElementById(id)!.click();

// For the middles: 40 + 52 = 92 and 10 + 26 = 36 have a mean of 64, which puts the tops at 12 and
// 38. Spread along x, the way from 0 to 300 has three steps of 100. The rows with too few objects
// change nothing.
test.each<[string, string[], "x" | "y", number[]]>([
  ["btn-align-top", ["one", "two"], "y", [10, 10, 25, 25]],
  ["btn-align-top", ["one"], "y", [40, 10, 25, 25]],
  ["btn-align-mid", ["one", "two"], "y", [12, 38, 25, 25]],
  ["btn-dist-x", Object.keys(places), "x", [0, 100, 200, 300]],
  ["btn-dist-x", ["one", "two"], "x", [0, 10.4, 90, 300]],
])("%s brings %j in line, and one step takes it back", (id, chosen, axis, expected) => {
  const before = all(axis);
  select(...chosen);
  click(id);
  expect(all(axis)).toEqual(expected);
  // Where nothing changed there is no step of the click's own to take back.
  if (String(before) !== String(expected)) audioObjects.undo();
  expect(all(axis)).toEqual(before);
});

test("a typed place moves all that is chosen, and nothing shows without a choice", () => {
  select("two", "three");
  const field = document.querySelector<HTMLInputElement>("#audio-pos-x")!;
  // The field shows the least x, 10.4, rounded.
  expect(field.value).toBe("10");
  field.value = "20";
  field.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  // The way is 20 - 10.4 = 9.6, which takes the third object from 90 to 99.6.
  expect(all("x").map(Math.round)).toEqual([0, 20, 100, 300]);
  const shown = () =>
    ["pos", "align"].map((name) => document.getElementById(`audio-${name}-cluster`)!.checkVisibility());
  expect(shown()).toEqual([true, true]);
  select("two");
  // Bringing in line needs at least two objects, a typed place only one.
  expect(shown()).toEqual([true, false]);
  select();
  expect(shown()).toEqual([false, false]);
});
