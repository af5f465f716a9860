import { watchFrame } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { transport } from "../../state/transport.ts";
import { dropPlayhead } from "../jumps/seek.ts";
import { glideStep } from "./glideStep.ts";
import { handling } from "./handling.ts";
import { endScrub, scrubTo } from "./scrub.ts";

let leaveFrames: (() => void) | null = null;

/** Lets a score glide on that was let go at this speed, in world units per second, and ends the scrub with it. */
export function throwScore(speed: number): void {
  stopGlide();
  if (Math.abs(speed) < handling.touchSeekStopThreshold) {
    endScrub("score");
    return;
  }
  leaveFrames = watchFrame("hand", ({ dt }) => {
    const glide = glideStep(speed, dt, handling.touchSeekFriction);
    speed = glide.speed;
    const x = transport.playheadX + glide.distance;
    scrubTo(x);
    const hasMetTheEnd = transport.playheadX !== x;
    if (hasMetTheEnd || Math.abs(speed) < handling.touchSeekStopThreshold) stopScoreMomentum();
  });
}

/** Halts a gliding score and leaves the scrub open; answers whether there was one. */
export function stopGlide(): boolean {
  const wasGliding = leaveFrames !== null;
  leaveFrames?.();
  leaveFrames = null;
  return wasGliding;
}

/** Ends a glide where it is. Answers whether there was one. */
export function stopScoreMomentum(): boolean {
  const wasGliding = stopGlide();
  if (wasGliding) endScrub("score");
  return wasGliding;
}

/** Ends a glide without a word to the room, which somebody has taken elsewhere. Answers whether there was one. */
export function giveUpGlide(): boolean {
  const wasGliding = stopGlide();
  if (wasGliding) dropPlayhead("score");
  return wasGliding;
}

publish({ stopScoreMomentum });
