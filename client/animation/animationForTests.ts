import { afterEach, beforeEach, vi } from "vitest";
import { runFrame } from "../core/frame.ts";
import { makeScope } from "../core/scope.ts";
import { replaceDrawingScope } from "../state/project.ts";
import { type AnimCfg, readCommonArguments } from "./animCfg.ts";
import { newCourse } from "./course.ts";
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
    uid: el.id,
    kind,
    mode: "",
    fromCueTrigger: false,
    startsWithScore: true,
    label: null,
    ...newCourse("running"),
    speedMultiplier: 1,
    _start() {},
    _reset() {},
  };
  return registerAnimation(el, kind, { ...plain, ...cfg }, () => {});
}

let now = 0;

/** Gives each test of a file a project of its own, and time that only `pass` lets go on. */
export function testInOwnTime(): void {
  beforeEach(() => {
    replaceDrawingScope(makeScope());
    // It never goes back, or who counts from the test before would wait.
    now = Math.max(now, performance.now());
    vi.spyOn(performance, "now").mockImplementation(() => now);
  });
  afterEach(() => {
    replaceDrawingScope(null);
    vi.restoreAllMocks();
  });
}

/** Ten frames a second. */
export async function pass(seconds: number): Promise<void> {
  const end = now + seconds * 1000;
  while (now < end - 1e-6) {
    now = Math.min(end, now + 100);
    await runFrame(now);
  }
}

/** What there is to see at each of the times given, in seconds from now. */
export async function seeAt<Seen>(
  times: Readonly<Record<number, unknown>>,
  look: () => Seen,
): Promise<Record<number, Seen>> {
  const seen: Record<number, Seen> = {};
  let before = 0;
  for (const time of Object.keys(times)
    .map(Number)
    .sort((one, other) => one - other)) {
    await pass(time - before);
    before = time;
    seen[time] = look();
  }
  return seen;
}
