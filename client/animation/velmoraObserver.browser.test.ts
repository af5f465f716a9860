import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeScope } from "../core/scope.ts";
import { replaceDrawingScope } from "../state/project.ts";
import type { ObservedAnimation } from "./offscreenRules.ts";
import { initializeObserver, refreshObserver, setAnimationSource } from "./velmoraObserver.ts";

type Run = ObservedAnimation & { state: "runs" | "rests" };

const registry: Record<string, Run> = {};

beforeEach(() => {
  document.body.innerHTML = `<div id="scrollStage" style="transform: translateX(0)"><svg width="90000" height="400">
    <rect id="here" width="50" height="50"/><rect id="away" x="60000" width="50" height="50"/>
    <rect id="mover" x="60000" width="50" height="50"/><rect id="stray" x="60000" width="50" height="50"/>
    <rect id="rider" x="60000" width="50" height="50"/><path id="near" d="M0 0H99V99"/>
    <rect id="lost" x="60000" width="50" height="50"/><path id="far" d="M70000 0h99v99"/></svg></div>`;
  replaceDrawingScope(makeScope());
  setAnimationSource({ registry, isProbeSource: () => false, isLeader: () => false });
});
afterEach(() => {
  replaceDrawingScope(null);
  for (const uid of Object.keys(registry)) delete registry[uid];
});

function register(uid: string, kind = "scale", cfg: ObservedAnimation["cfg"] = {}): Run {
  const el = document.getElementById(uid)!;
  el.setAttribute("data-anim-uid", uid);
  const run: Run = {
    ...{
      el,
      kind,
      uid,
      trig: "auto",
      started: false,
      keepAlive: false,
      forceVisible: false,
      registeredAt: -9999,
    },
    state: "runs",
    cfg: {
      ...cfg,
      _anim: {
        pause: () => {
          run.state = "rests";
        },
        play: () => {
          run.state = "runs";
        },
      },
    },
  };
  registry[uid] = run;
  return run;
}

const states = () => Object.values(registry).map(({ uid, state }) => `${uid} ${state}`);

test("what cannot be seen rests, unless its journey or its path is in view", async () => {
  register("here");
  register("mover", "trans", { to: [[61_000, 0], "here"] });
  register("stray", "trans", { to: [[61_000, 0], "away"] });
  register("rider", "o2p", { path: "near" });
  register("lost", "o2p", { path: "far" });
  initializeObserver();
  register("away");
  refreshObserver();
  await vi.waitFor(() =>
    expect(states()).toEqual([
      "here runs",
      "mover runs",
      "stray rests",
      "rider runs",
      "lost rests",
      "away rests",
    ]),
  );
});

test("an animation goes on when the score scrolls to it, but not a run that was retired meanwhile", async () => {
  register("away");
  const retired = register("lost");
  initializeObserver();
  await vi.waitFor(() => expect(states()).toEqual(["away rests", "lost rests"]));
  Object.assign(retired.cfg, { _stopped: true });
  document.getElementById("scrollStage")!.style.transform = "translateX(-60000px)";
  await vi.waitFor(() => expect(registry["away"]!.state).toBe("runs"), 2000);
  expect(retired.state).toBe("rests");
  expect(retired._observerPaused).toBe(false);
});
