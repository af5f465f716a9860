import { vi } from "vitest";
import { runFrame } from "../core/frame.ts";
import { type AnimCfg, readCommonArguments } from "./animCfg.ts";
import { type AnimEntry, registerAnimation } from "./registry.ts";

/** A handle that remembers what it was asked for last. */
export function makeTestRun() {
  const run = {
    kind: "bound" as const,
    state: "runs",
    pause: () => turn("rests"),
    play: () => turn("runs"),
    stop: () => turn("ended"),
  };
  const turn = (state: string) => {
    run.state = state;
  };
  return run;
}

/** An animation as a cue without parameters registers it, under its element's id. */
export function registerForTests(el: Element, kind = "scale", cfg: Partial<AnimCfg> = {}): AnimEntry {
  const plain: AnimCfg = {
    ...readCommonArguments([]),
    ...{ uid: el.id, kind, mode: "", fromCueTrigger: false, startsWithScore: true, label: null },
    ...{ _fadeInTriggered: false, _anim: null, speedMultiplier: 1, _stopped: false, _begunAt: 0 },
    ...{ _start() {}, _reset() {} },
  };
  return registerAnimation(el, kind, { ...plain, ...cfg }, () => {});
}

let now = 0;

/** Time that goes on by the second, a tenth for each frame. Begin it before the score opens. */
export function holdClock(): (seconds: number) => Promise<void> {
  // It never goes back, or who counts from the test before would wait.
  now = Math.max(now, performance.now());
  vi.spyOn(performance, "now").mockImplementation(() => now);
  return async (seconds) => {
    const end = now + seconds * 1000;
    while (now < end - 1e-6) {
      now = Math.min(end, now + 100);
      await runFrame(now);
    }
  };
}
