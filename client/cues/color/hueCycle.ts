/*
 * Runs an element's hue through a range by a repeating phase from 0 to 1. Saturation and lightness
 * are read from the element before the loop starts and stay the same throughout; both the loop's
 * ticks and a phase set from outside paint through one function.
 */
import { createAnimationLoop } from "../../animation/animationLoop.ts";
import { plainSeconds } from "../../animation/lists/stepDurations.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { getCurrentColor } from "./paint.ts";
import { showColour } from "./showColour.ts";

/** Runs through the hues, as light and as strong as the element is now. */
export function cycleHues(
  stage: Stage,
  hues: CueValue | undefined,
  target: string,
  args: ParamsOf<"cueColor">,
): Run {
  const { element, cfg, life, resumeAt, followSpeed } = stage;
  const [start, end] = rangeOf(hues);
  const baseDur = plainSeconds(args["dur"], 6);
  followSpeed(args["dur"], { baseDur, minDur: 0.5, maxDur: 120 });
  const { s, l } = getCurrentColor(element, target);
  const show = (phase: number) => {
    // In a range of 300 to 420, half way is 360, which becomes 0.
    const h = (start + (end - start) * phase) % 360;
    showColour(stage, { h, s, l }, target, phase, "hue");
  };
  const run = createAnimationLoop({
    dur: baseDur,
    loop: Number(args["loop"]) || 0,
    getSpeed: () => cfg.speedMultiplier,
    onComplete: life.dispose,
    onTick: show,
  });
  const cycling: Run = {
    ...run,
    // Paints straight after the phase is set, without waiting for the next tick.
    setPhase(phase, counts) {
      run.setPhase(phase, counts);
      show(run.getPhase());
    },
  };
  if (resumeAt) takeTo(cycling, resumeAt);
  run.start();
  return cycling;
}

/** `hue(120, 240)`; a 0 at the end is the whole circle. */
function rangeOf(hues: CueValue | undefined): readonly [start: number, end: number] {
  // Fewer than two numbers, as in `hue(120)`, mean the whole circle too.
  if (!isNode(hues, "funcCall") || hues.args.length < 2) return [0, 360];
  return [Number(hues.args[0]) || 0, Number(hues.args[1]) || 360];
}
