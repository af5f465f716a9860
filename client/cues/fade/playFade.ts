import { within01 } from "../../../common/within01.ts";
import { isOscEnabled } from "../../animation/animCfg.ts";
import { carryTo, publishPlace } from "../../animation/carried.ts";
import { type Animated, beginRun, endAnimation, letGo, takeBack } from "../../animation/course.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { forgetSource, PUBLISH_THROTTLE_MS, publishSignal } from "../../control/publishSignal.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { CueOf } from "../../parser/ast.ts";
import { type Drawn, showOpacity } from "./opacity.ts";
import { type FadeParams, planFade } from "./readFade.ts";
import { runFade } from "./runFade.ts";

/** A `fade(…)` and the element whose opacity it changes. */
export interface Fade extends Animated {
  readonly cue: CueOf<"cueFade">;
  /** The cue may stand on another element, its `el`. */
  readonly target: Drawn;
  readonly params: FadeParams;
  /** The fade's name on the signal bus, in OSC and for a stop cue. */
  readonly name: string;
  /** Timers for the ends that its `time:` has set. */
  readonly ends: Set<Timer>;
}

/** Whose fade each element shows: two would pull at it. */
const shown = new WeakMap<Drawn, Fade>();
const underWay = new Set<Fade>();

/** Where a fade would be that had begun earlier. */
export interface UnderWay {
  /** 0..1 of its round. */
  readonly phase: number;
  /** Seconds since its beginning, where they are known. */
  readonly since?: number;
}

export function beginFade(fade: Fade, at?: UnderWay): void {
  const { target, params, cfg, ends } = fade;
  const { from, to, dur, delay, time, shape } = planFade(params);
  endRunOn(target);
  shown.set(target, fade);
  showOpacity(target, from);
  cfg.dur = dur;
  // Rounds without length would fill a frame.
  if (!shape || (shape.isEndless && shape.seconds === 0)) {
    if (!shape && params.mode !== "stop") console.warn("[cueFade] Unknown mode:", params.mode);
    return;
  }
  underWay.add(fade);
  let opacity: number | null = null;
  const run = runFade(shape, {
    delay,
    speed: () => cfg.speedMultiplier,
    show(share, phase) {
      cfg._currentT = phase;
      const next = within01(from + (to - from) * share);
      if (next === opacity) return;
      opacity = next;
      showOpacity(target, next);
      tell(fade, next);
    },
    end() {
      underWay.delete(fade);
      console.log("[cueFade] ✅ Complete");
      const last = opacity ?? from;
      // The bus drops what comes too soon after the value before, and followers would stop short of the end.
      runAfter(PUBLISH_THROTTLE_MS, () => {
        if (cfg._anim === run) publishSignal("fade", fade.name, { opacity: last });
      });
    },
  });
  beginRun(cfg, at ?? null, () => run);
  if (at) carryTo(cfg, at);
  if (time > 0) ends.add(runAfter((time - (at?.since ?? 0)) * 1000, () => stopAfter(fade, from, time)));
}

/** Has its element look as if it had begun so many seconds ago. */
export function showSince(fade: Fade, since: number): void {
  const { target, params } = fade;
  const { from, to, delay, time, shape } = planFade(params);
  const rounds = shape ? Math.max(0, since - delay) / shape.seconds : 0;
  if (!shape || (time > 0 && since >= time)) showOpacity(target, from);
  else if (shape.isEndless || rounds < 1) beginFade(fade, { phase: rounds % 1 || 0, since });
  else showOpacity(target, from + (to - from) * shape.at(1));
}

/** Takes back what the fade has begun. */
export function endFade(fade: Fade): void {
  for (const end of fade.ends) callOff(end);
  fade.ends.clear();
  underWay.delete(fade);
  takeBack(fade.cfg);
  forgetSource("fade", fade.name);
  if (shown.get(fade.target) === fade) shown.delete(fade.target);
}

/** Leaves elements as they are just now; null is for all of them. */
export function holdFades(name: string | null): void {
  for (const fade of underWay) if (name === null || name === fade.name) endAnimation(fade);
}

/** The fade that an element shows, also when it has come to its end. */
export function fadeOn(target: Drawn): Fade | undefined {
  return shown.get(target);
}

function endRunOn(target: Drawn): void {
  const fade = shown.get(target);
  if (!fade) return;
  underWay.delete(fade);
  letGo(fade.cfg);
}

/** Stops a fade whose `time:` is over, also if the same cue has begun anew meanwhile. */
function stopAfter({ cue, target }: Fade, from: number, seconds: number): void {
  const now = shown.get(target);
  if (now?.cue !== cue) return;
  endRunOn(target);
  showOpacity(target, from);
  sendFade(now, from);
  console.log(`[cueFade] ⏹ Auto-stopped after ${seconds}s`);
}

function tell(fade: Fade, opacity: number): void {
  publishPlace(fade.cfg, { opacity }, fade.name);
  sendFade(fade, opacity);
}

function sendFade({ name, cfg }: Fade, value: number): void {
  if (!isOscEnabled(cfg)) return;
  const message = { type: "osc_fade" as const, uid: name, value, timestamp: Date.now() };
  sendOSC(cfg.oscAddr ? { ...message, addr: cfg.oscAddr } : message);
}
