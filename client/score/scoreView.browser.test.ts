/*
 * Drives zoom, pan and playhead offset through project changes, with a mocked placer in place of
 * the real one. Each test starts with empty storage and project "a" open; reopening a project then
 * shows what the device has kept for it and what it has not.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { geometry } from "../state/geometry.ts";
import { holdPreferences } from "../state/preferences.ts";
import { project } from "../state/project.ts";
import { reachMoment } from "../state/projectLife.ts";
import { setScorePlacer } from "./placeScore.ts";
import { initPlayheadOffset, showPlayheadHandle } from "./playheadOffset.ts";
import { getPan, getZoom, nudgePan, setZoom, zoomIn } from "./scoreZoom.ts";

const placer = { place: vi.fn(), forgetSize: vi.fn() };

beforeEach(() => {
  localStorage.clear();
  setScorePlacer(placer);
  reopen("a");
  // Comes last, so that calls made while the project opens don't count in the tests.
  vi.clearAllMocks();
});
afterEach(() => {
  project.currentProject = undefined;
});

function reopen(name: string, preferences = {}): void {
  // The name must be set before the moment is reached, since the stored zoom is looked up under
  // it.
  project.currentProject = name;
  void reachMoment("opening");
  holdPreferences(preferences);
}

test("zoom and pan come back with their project on this device", () => {
  const changed = vi.fn();
  addEventListener("velmora:zoom-changed", changed, { once: true });
  setZoom(2, { pan: 40, quiet: true });
  // Zooms from 2 to 2.5 and scales the pan alike, from 40 to 50. Both are stored.
  zoomIn();
  expect(changed).toHaveBeenCalled();
  expect(placer.forgetSize).toHaveBeenCalledTimes(2);
  // A nudge leaves the size alone, so forgetSize isn't called a third time. Nor is it stored: the
  // pan is 43 now, but 50 comes back later.
  nudgePan(-7);
  expect(placer.forgetSize).toHaveBeenCalledTimes(2);
  expect([getZoom(), getPan()]).toEqual([2.5, 43]);
  setZoom(99, { persist: false });
  expect(getZoom()).toBe(8);

  reopen("b");
  expect([getZoom(), getPan()]).toEqual([1, 0]);
  reopen("a");
  expect([getZoom(), getPan()]).toEqual([2.5, 50]);
});

test("what is in the middle stays there, also where the zoom goes no further", () => {
  setZoom(4, { pan: 300, persist: false });
  // The steps go 5, 6.25, 7.8125 and then stop at 8. The pan grows by the same clamped ratio, 300
  // * 8 / 4 = 600, and further presses leave it there.
  for (let press = 0; press < 9; press++) zoomIn();
  expect([getZoom(), getPan()]).toEqual([8, 600]);
});

test("the playhead stands where this device has dragged it, else where the project wants it", () => {
  document.body.innerHTML = `<div id="playhead"></div>`;
  initPlayheadOffset();
  reopen("a", { playheadOffset: 30 });
  expect(geometry.playheadOffsetRatio).toBe(0.3);

  showPlayheadHandle();
  const handle = document.getElementById("playhead-handle")!;
  const drag = (type: string, clientX: number) =>
    handle.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 3, bubbles: true }));
  drag("pointerdown", 0);
  drag("pointermove", innerWidth * 0.75);
  drag("pointerup", innerWidth * 0.75);
  expect(placer.place).toHaveBeenCalled();
  reopen("b", { playheadOffset: 99 });
  // The drag in "a" doesn't reach "b", whose wish of 99 ends at 0.9.
  expect(geometry.playheadOffsetRatio).toBe(0.9);
  reopen("a", { playheadOffset: 30 });
  expect(geometry.playheadOffsetRatio).toBeCloseTo(0.75, 2);
});
