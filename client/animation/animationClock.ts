import { watchFrame } from "../core/frame.ts";

/**
 * The one clock of all that moves. It ticks with the page's frames, also while the page is hidden, and tells each
 * run the time that has really passed, so that pages of different speed stay together.
 */
type Tick = (seconds: number) => void;

/** When each was called last, in ms of the page's monotonic clock. */
const ticks = new Map<Tick, number>();
let isFrozen = false;

/** Calls back in every frame with the seconds since the call before, the first time since now. */
export function startTicking(tick: Tick): void {
  if (!ticks.has(tick)) ticks.set(tick, performance.now());
}

export function stopTicking(tick: Tick): void {
  ticks.delete(tick);
}

/** Holds everything where it is, for whoever wants to take hold of a moving element. */
export function freezeAnimations(on: boolean): void {
  isFrozen = on;
}

export function areAnimationsFrozen(): boolean {
  return isFrozen;
}

watchFrame("animations", ({ now }) => {
  for (const [tick, before] of ticks) {
    // What has begun a moment ago may have begun after the frame's own time.
    if (now <= before) continue;
    ticks.set(tick, now);
    if (isFrozen) continue;
    try {
      tick((now - before) / 1000);
    } catch (error) {
      ticks.delete(tick);
      console.error("[animation] A run has failed and stands still:", error);
    }
  }
});
