import type { MessageFields } from "../../../common/messages.ts";
import type { RunPlace } from "../run.ts";

export interface Place extends RunPlace {
  /** Phase per second; undefined for a page that does not say. */
  readonly pace?: number | undefined;
}

type ToldPlace = Partial<MessageFields<"anim_pos_sync">["positions"][string]>;

export function toPlace({ phase, t, pace, dir, round, step }: ToldPlace): Place {
  return {
    phase: phase ?? t ?? 0,
    pace: pace ?? undefined,
    direction: dir ?? undefined,
    round: round ?? undefined,
    step: step ?? undefined,
  };
}

/** How a run comes to where another page has it. */
export type Correction =
  | { readonly type: "none" }
  /** At once. */
  | { readonly type: "jump"; readonly to: Place }
  /** By gaining so many seconds on the clock, or losing them. */
  | { readonly type: "shift"; readonly seconds: number };

/** The share of a round beyond which a run jumps. Pages that do not say when they looked are followed no more closely. */
const DRIFT_THRESHOLD = 0.05;
/** What two phases lose when they are subtracted. */
const ROUNDING = 1e-9;
/** A longer way would take too long to be made up for unseen. */
const MOST_SHIFTED_SECONDS = 0.25;
/** Two pages' clocks agree no better. */
const CLOCK_SECONDS = 0.002;

const STAY: Correction = { type: "none" };

/** Phase per second, from two looks; undefined for a run that has just begun. */
export function paceBetween(before: number | undefined, after: number, seconds: number): number | undefined {
  return before === undefined || Number.isNaN(after - before)
    ? undefined
    : shorterGap(before, after) / seconds;
}

/** Where the run has come to since. Null when it has turned meanwhile: the next word tells. */
export function placeAfter(place: Place, seconds: number): Place | null {
  const phase = place.phase + (place.pace ?? 0) * seconds;
  if (phase >= 0 && phase <= 1) return { ...place, phase };
  if (place.direction !== undefined) return null;
  const rounds = Math.floor(phase);
  return {
    ...place,
    phase: phase - rounds,
    round: place.round === undefined ? undefined : place.round + rounds,
  };
}

export function correct(own: Place, leading: Place): Correction {
  const gap = shorterGap(own.phase, leading.phase);
  const isFar = Math.abs(gap) > DRIFT_THRESHOLD + ROUNDING;
  if (isFar || isInAnotherRound(own, leading, gap) || goesElsewhere(own, leading))
    return { type: "jump", to: leading };
  if (!leading.pace || own.direction !== leading.direction) return STAY;
  const seconds = gap / leading.pace;
  if (Math.abs(seconds) > MOST_SHIFTED_SECONDS) return { type: "jump", to: leading };
  return Math.abs(seconds) < CLOCK_SECONDS ? STAY : { type: "shift", seconds };
}

/** Whether two runs are in different rounds: what ends after a few of them is to end everywhere in the same one. */
function isInAnotherRound(own: Place, leading: Place, gap: number): boolean {
  if (own.round === undefined || leading.round === undefined) return false;
  if (leading.direction !== undefined)
    return own.direction === leading.direction && own.round !== leading.round;
  return Math.round(leading.round + leading.phase - own.round - own.phase - gap) !== 0;
}

/** Whether one run goes there and the other comes back: these meet only where they turn. */
function goesElsewhere(own: Place, leading: Place): boolean {
  if (own.direction === undefined || leading.direction === undefined) return false;
  if (own.direction === leading.direction) return Math.round(leading.phase - own.phase) !== 0;
  return Math.min(leading.phase, 1 - leading.phase) > DRIFT_THRESHOLD;
}

/** From 0.98 to 0.02 it is 0.04. */
function shorterGap(from: number, to: number): number {
  const gap = to - from;
  return gap - Math.round(gap);
}
