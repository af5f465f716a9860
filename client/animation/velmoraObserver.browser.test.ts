/*
 * Checks in a real browser that animations rest while out of sight and go on once in view. Each
 * test registers test runs on an svg whose shapes lie either at its left edge or tens of thousands
 * of pixels away, starts the observer and then waits, since intersection reports and the poll both
 * come later. A shared map leads from a uid to its run, whose state is what the tests compare.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeScope } from "../core/scope.ts";
import { replaceDrawingScope } from "../state/project.ts";
import { makeTestRun, registerForTests } from "./animationForTests.ts";
import type { AnimCfg } from "./animCfg.ts";
import { takeBack } from "./course.ts";
import { velmoraAnimRegistry } from "./registry.ts";
import { initializeObserver, refreshObserver } from "./velmoraObserver.ts";

beforeEach(() => {
  // The svg has no viewBox, so one unit is one pixel: a shape at 60000 comes into view only when
  // the stage is shifted by about as much.
  document.body.innerHTML = `<div id="scrollStage" style="transform: translateX(0)"><svg width="90000" height="400">
    <rect id="here" width="50" height="50"/><rect id="away" x="60000" width="50" height="50"/>
    <rect id="mover" x="60000" width="50" height="50"/><rect id="stray" x="60000" width="50" height="50"/>
    <rect id="rider" x="60000" width="50" height="50"/><path id="near" d="M0 0H99V99"/>
    <rect id="lost" x="60000" width="50" height="50"/><path id="far" d="M70000 0h99v99"/>
    <rect id="led" x="60000" width="50" height="50"/><g display="none"><path id="guide" d="M0 0H99"/></g></svg></div>`;
  replaceDrawingScope(makeScope());
});
afterEach(() => replaceDrawingScope(null));

const runs = new Map<string, ReturnType<typeof makeTestRun>>();

function register(uid: string, kind = "scale", cfg: Partial<AnimCfg> = {}) {
  const run = makeTestRun();
  runs.set(uid, run);
  // What has just begun is left alone for a second.
  vi.spyOn(performance, "now").mockReturnValueOnce(-9999);
  return registerForTests(document.getElementById(uid)!, kind, { ...cfg, _anim: run });
}

const states = () => Object.keys(velmoraAnimRegistry).map((uid) => `${uid} ${runs.get(uid)?.state}`);

test("what cannot be seen rests, unless its journey or its path is in view", async () => {
  register("here");
  register("mover", "trans", { to: [[61_000, 0], "here"] });
  register("stray", "trans", { to: [[61_000, 0], "away"] });
  register("rider", "o2p", { path: "near" });
  register("lost", "o2p", { path: "far" });
  register("led", "o2p", { path: "guide" });
  initializeObserver();
  // The observer has already gone through the registry by now, so this one is new to it;
  // refreshObserver takes it in a microtask later.
  register("away");
  refreshObserver();
  await vi.waitFor(() =>
    expect(states()).toEqual([
      "here runs",
      "mover runs",
      "stray rests",
      "rider runs",
      "lost rests",
      "led runs",
      "away rests",
    ]),
  );
});

test("an animation goes on when the score scrolls to it, but not a run that was retired meanwhile", async () => {
  register("away");
  const retired = register("lost");
  initializeObserver();
  await vi.waitFor(() => expect(states()).toEqual(["away rests", "lost rests"]));
  takeBack(retired.cfg);
  document.getElementById("scrollStage")!.style.transform = "translateX(-60000px)";
  // The poll compares transforms every 500 ms, so two seconds leave room for several rounds.
  await vi.waitFor(() => expect(states()).toEqual(["away runs", "lost ended"]), 2000);
  // Were it still marked as paused, the next look at all animations would find it in view and try
  // to wake it.
  expect(retired._observerPaused).toBe(false);
});
