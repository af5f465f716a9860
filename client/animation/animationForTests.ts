import type { AnimCfg } from "./animCfg.ts";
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
    ...{ uid: el.id, kind, mode: "", trig: "auto", init: "show", start: 0, sync: true, astArgs: [] },
    ...{ fromCueTrigger: false, oscAddr: null, osc: 0 },
    ...{ oscToggle: false, toggleStates: null, toggleColors: null, onToggle: null },
    ...{ _anim: null, speedMultiplier: 1, _stopped: false },
  };
  return registerAnimation(el, kind, { ...plain, ...cfg }, () => {});
}
