import { within01 } from "../../../common/within01.ts";
/** How a speed changes from one value to another, in time or over a stretch of the score. */
export interface SpeedRamp {
  /** Speeds, the project's own rate included. */
  readonly start: number;
  readonly end: number;
  readonly easing: RampEasing;
  readonly over:
    | { readonly kind: "time"; readonly startTime: number; readonly durationMs: number }
    /** World positions in the order in which the playhead meets them. */
    | { readonly kind: "stretch"; readonly from: number; readonly to: number };
}

const RAMP_EASINGS = {
  linear: (t: number) => t,
  in: (t: number) => t ** 2,
  out: (t: number) => 1 - (1 - t) ** 2,
  inout: (t: number) => t ** 2 * (3 - 2 * t),
};

export type RampEasing = keyof typeof RAMP_EASINGS;

/** "ease-in-out", "easeInOut" and "inout" are one curve; an unknown name is a straight line. */
export function rampEase(name: string | null | undefined): RampEasing {
  const key = (name ?? "")
    .toLowerCase()
    .replace(/^ease-?/, "")
    .replaceAll("-", "");
  return Object.hasOwn(RAMP_EASINGS, key) ? (key as RampEasing) : "linear";
}

/** A ramp is told to the room in steps, at most this many a second. */
const STEPS_PER_SECOND = 4;
const SMALLEST_STEP = 0.1;

/**
 * What the room is told while a ramp runs that takes about so many seconds: the middle of the step that `speed`
 * lies in. Every page names the same values, whenever its frames come, so that all but the first are copies.
 */
export function stepOf({ start, end }: SpeedRamp, seconds: number, speed: number): number {
  const change = Math.abs(end - start);
  const count = Math.max(1, Math.floor(Math.min(change / SMALLEST_STEP, seconds * STEPS_PER_SECOND)));
  const done = change > 0 ? Math.abs(speed - start) / change : 0;
  const step = Math.min(count - 1, Math.floor(done * count));
  return start + ((end - start) * (step + 0.5)) / count;
}

export interface RampMoment {
  readonly speed: number;
  readonly isOver: boolean;
}

/** The speed at a moment (ms of the page's clock) with the playhead at `x`. */
export function rampAt({ start, end, easing, over }: SpeedRamp, now: number, x: number): RampMoment {
  const progress =
    over.kind === "time" ? (now - over.startTime) / over.durationMs : (x - over.from) / (over.to - over.from);
  const eased = RAMP_EASINGS[easing](within01(progress));
  return eased >= 1 ? { speed: end, isOver: true } : { speed: start + (end - start) * eased, isOver: false };
}
