/*
 * Registers the scale cue and decides from its arguments which of three motions plays it. The plan
 * fixes the mode once, and both the waiting pose and the start go by it, so the two cannot
 * disagree. Afterwards the element is returned to its drawn size.
 */
import { defineElementCue } from "../../animation/elementCue.ts";
import type { ParamsOf } from "../../parser/ast.ts";
import { followSize, isFollowing } from "./followSize.ts";
import { growInSteps, waitingSize } from "./growInSteps.ts";
import { pulse } from "./pulse.ts";
import { putBack, resize } from "./scaler.ts";

/**
 * `scale([1, 1.5])` goes from size to size, `scale(dur:2)` pulses, and with `sx:follow(fader1.t)` a signal says the size.
 */
defineElementCue("cueScale", {
  manners: {
    label: { anchorMode: "pathMidPoint", color: "lime", sizeMode: "scale40" },
    valueAt: "bbox",
    ignoresId: true,
    showsAtOnce: true,
    delaysHits: true,
  },
  plan(args, uid) {
    const mode = readMode(args);
    if (mode === "continuous") console.log(`[scale] Falling back to CONTINUOUS mode for uid=${uid}`);
    return { mode, args, isBound: mode === "signal-bound" };
  },
  pose({ element }, { mode, args }) {
    // A bound element gets no pose here, as `followSize` sets the starting size itself.
    if (mode !== "signal-bound") resize(element, waitingSize(args));
  },
  begin(stage, { mode, args }) {
    if (mode === "continuous") return pulse(stage, args);
    return mode === "signal-bound" ? followSize(stage, args) : growInSteps(stage, args);
  },
  rest: ({ element }) => putBack(element),
});

/**
 * The order decides: `values` wins over `x` and `y`, and these over signals, so `sx:follow(...)`
 * beside a list does not bind.
 */
function readMode({ values, x, valuesX = x, y, valuesY = y, sx, sy }: ParamsOf<"cueScale">): string {
  if (values !== undefined) return Array.isArray(values) ? "sequence-uniform" : "sequence-pattern";
  if (valuesX !== undefined || valuesY !== undefined) return "sequence-xy";
  return isFollowing(sx) || isFollowing(sy) ? "signal-bound" : "continuous";
}
