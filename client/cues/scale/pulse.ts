/*
 * Swells an element evenly on both sides by up to half its size, driven by a loop that either
 * swings back or starts over. The loop supplies phase and direction, from which the size is worked
 * out, shown, reported and sent.
 */
import { createAlternatingLoop, createAnimationLoop } from "../../animation/animationLoop.ts";
import { plainSeconds } from "../../animation/lists/stepDurations.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { channelsOf, resize, sendSize } from "./scaler.ts";

/** How much the element grows at the height of a pulse. */
const GROWTH = 0.5;

/** Grows and shrinks for ever, or `loop` times. */
export function pulse(stage: Stage, { dur, dir, loop, mode = "alternate" }: ParamsOf<"cueScale">): Run {
  const { element, cfg, life, resumeAt, followSpeed, report } = stage;
  const baseDur = plainSeconds(dur, 2);
  followSpeed(dur, { baseDur, minDur: 0.5, maxDur: 60 });
  const alternates = ["alternate", "alt"].includes(String(mode).trim().toLowerCase());
  const make = alternates ? createAlternatingLoop : createAnimationLoop;
  const show = (phase: number, direction = 1) => {
    // Growing needs both signs to agree. With `dir:-1` on a forward round, phase 0.25 gives 1 +
    // 0.5 * 0.75 = 1.375.
    const isGrowing = (Number(dir) !== -1) === direction > 0;
    const side = 1 + GROWTH * (isGrowing ? phase : 1 - phase);
    const size = { x: side, y: side };
    resize(element, size);
    report(phase, channelsOf(size));
    sendSize(stage, size);
  };
  const run = make({
    dur: baseDur,
    loop: Number(loop) || 0,
    getSpeed: () => cfg.speedMultiplier,
    onComplete: life.dispose,
    onTick: (phase, _dt, direction) => show(phase, direction),
  });
  const pulsing: Run = {
    ...run,
    // The loop moves first; its phase and direction are then read back, so that the new place is
    // visible even without a tick.
    setPhase(phase, counts) {
      run.setPhase(phase, counts);
      show(run.getPhase(), run.getDirection());
    },
  };
  if (resumeAt) takeTo(pulsing, resumeAt);
  run.start();
  return pulsing;
}
