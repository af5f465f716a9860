/**
 * The beats of a metronome: beat 0 lies at `origin`, and the others at equal distances before and after it. Instants
 * are those of the room's clock, so that they mean the same on every page.
 */
export interface Beats {
  /** When beat 0 is, the first of a bar. */
  readonly origin: number;
  /** Ms from one beat to the next. */
  readonly period: number;
  readonly perBar: number;
}

/** So far ahead, in ms, a beat is prepared: a page may be busy for almost as long, and nobody hears it. */
export const LOOKAHEAD_MS = 300;
/** A busy page fires a cue at most so long after the playhead has met it, in ms. What has not fired by then was not met. */
export const LATEST_MS = 500;
/** A beat that is nearer than this cannot be met any more by somebody who begins now. */
const LEAST_NOTICE_MS = 20;

export function timeOf({ origin, period }: Beats, beat: number): number {
  return origin + beat * period;
}

/** The first beat at an instant or after it. */
export function beatFrom({ origin, period }: Beats, instant: number): number {
  return Math.ceil((instant - origin) / period);
}

/** The first beat that somebody still meets who begins now. */
export function nextBeat(beats: Beats, now: number): number {
  return beatFrom(beats, now + LEAST_NOTICE_MS);
}

/** Its place in the bar, from 1. */
export function numberInBar({ perBar }: Beats, beat: number): number {
  return (((beat % perBar) + perBar) % perBar) + 1;
}

/**
 * Which beats are to be prepared now, `next` being the first that has not been. Those that a page was a little late
 * for are played all the same; after a longer sleep it goes on with the beat that comes next.
 */
export function dueBeats(beats: Beats, next: number, now: number, moreAheadMs = 0): number[] {
  const isLongPast = timeOf(beats, next) < now - 2 * beats.period;
  const due: number[] = [];
  for (let beat = isLongPast ? nextBeat(beats, now) : next; ; beat++) {
    if (timeOf(beats, beat) >= now + LOOKAHEAD_MS + moreAheadMs) return due;
    due.push(beat);
  }
}

/** Where the bar stands, for what follows the pulse; null before beat 0. `phase` runs from 0 to 1 through it. */
export function pulseAt({ origin, period, perBar }: Beats, now: number) {
  const passed = (now - origin) / period;
  if (passed < 0) return null;
  return {
    beat: (Math.floor(passed) % perBar) + 1,
    phase: (passed / perBar) % 1,
    bar: Math.floor(passed / perBar),
  };
}
