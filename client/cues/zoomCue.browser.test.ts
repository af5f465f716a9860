import { afterEach, beforeEach, expect, test } from "vitest";
import { makeScope } from "../core/scope.ts";
import { fireCue } from "../engine/fireCue.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { getPan, getZoom, setZoom } from "../score/scoreZoom.ts";
import { project, replaceDrawingScope } from "../state/project.ts";
import "../transport/jumps/placement.ts";
import "./zoomCue.ts";

beforeEach(() => {
  replaceDrawingScope(makeScope());
  project._projectLoaded = true;
});
afterEach(() => {
  replaceDrawingScope(null);
  setZoom(1, { pan: 0, persist: false });
});

/** Whether the shape is in the middle of the window, across the score. A score at rest lies on whole pixels. */
function isInTheMiddle(): boolean {
  const [shape, room] = ["low", "scoreContainer"].map((id) =>
    document.getElementById(id)!.getBoundingClientRect(),
  );
  return Math.abs(shape!.y + shape!.height / 2 - room!.y - room!.height / 2) <= 0.51;
}

const LOW = '<rect id="low" x="10" y="80" width="20" height="10"/>';

test("a cue shows the score larger, with what it names in the middle of the window, and whole again", async () => {
  await openScore(LOW);
  fireCue("zoom(target:low, factor:4)", { force: true });
  expect([getZoom(), isInTheMiddle()]).toEqual([4, true]);
  fireCue("zoom(factor:1)", { element: document.getElementById("low"), force: true });
  expect([getZoom(), getPan()]).toEqual([1, 0]);
});

test("a score can open so", async () => {
  await openScore(`${LOW}<rect data-velmora="zoom(trig:auto, target:low, factor:3)" width="9" height="9"/>`);
  await expect.poll(getZoom).toBe(3);
  expect(isInTheMiddle()).toBe(true);
});

test("a score grows no further than to where the window still shows what it is about", async () => {
  // 100 to 110 px ahead of the playhead, in a window that shows 150.
  await openScore('<rect id="low" x="200" y="40" width="20" height="10"/>');
  setZoom(1, { persist: false });
  fireCue("zoom(target:low)", { force: true });
  expect(getZoom()).toBeCloseTo((0.8 * 150) / 110);
});
