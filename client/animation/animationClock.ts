import { watchFrame } from "../core/frame.ts";
import { makeListeners } from "../core/listeners.ts";
import { stayAwake } from "../core/stillness.ts";
import { onProject } from "../state/projectLife.ts";

/**
 * The one clock of all that moves. It ticks with the page's frames, also while the page is hidden, and tells each
 * run the time that has really passed, so that pages of different speed stay together.
 */
type Tick = (seconds: number) => void;

interface Pace {
  /** When it was called last, in ms of the page's monotonic clock. */
  last: number;
  /** Seconds that it has yet to gain on the clock, or to lose. */
  owed: number;
}

/** Nobody sees a motion run this much faster or slower for a few frames. */
const MOST_SHIFTED = 0.25;

const ticks = new Map<Tick, Pace>();
let frameTime = performance.now();
let isFrozen = false;
const freezing = makeListeners<[isFrozen: boolean]>("[animation] What shows that all stands still failed:");

/** Called when all that moves is held, or let go. */
export const onFrozen = freezing.add;

/** The moment that all which moves now shows. */
export const animationTime = (): number => frameTime;

/** Calls back in every frame with the seconds since the call before, and at once with those since an earlier moment. */
export function startTicking(tick: Tick, since = performance.now()): void {
  if (ticks.has(tick)) return;
  const pace = { last: since, owed: 0 };
  ticks.set(tick, pace);
  goOn(tick, pace);
}

/** Lets a run gain so many seconds on the clock, or lose them, without a jump. */
export function shiftTicking(tick: Tick, seconds: number): void {
  const pace = ticks.get(tick);
  if (pace) pace.owed = seconds;
}

export function stopTicking(tick: Tick): void {
  ticks.delete(tick);
}

/** Holds everything where it is, for code that takes hold of a moving element. */
export function freezeAnimations(on: boolean): void {
  isFrozen = on;
  freezing.tell(on);
}

export function areAnimationsFrozen(): boolean {
  return isFrozen;
}

onProject("another", () => freezeAnimations(false));

watchFrame("animations", ({ now }) => {
  frameTime = now;
  // What nobody sees may be heard.
  if (ticks.size > 0 && !isFrozen) stayAwake();
  for (const [tick, pace] of ticks) goOn(tick, pace);
});

function goOn(tick: Tick, pace: Pace): void {
  // What has begun a moment ago may have begun after the frame's own time.
  if (frameTime <= pace.last) return;
  const seconds = (frameTime - pace.last) / 1000;
  pace.last = frameTime;
  if (isFrozen) return;
  const most = seconds * MOST_SHIFTED;
  const shift = Math.min(most, Math.max(-most, pace.owed));
  pace.owed -= shift;
  try {
    tick(seconds + shift);
  } catch (error) {
    ticks.delete(tick);
    console.error("[animation] A run has failed and stands still:", error);
  }
}
