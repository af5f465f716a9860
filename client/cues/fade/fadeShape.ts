import type { Easing } from "../../control/easeCurves.ts";

/** How a fade goes between its two opacities, over one round. */
export interface FadeShape {
  /** Seconds of a round. */
  readonly seconds: number;
  readonly isEndless: boolean;
  /** How far it has come at a phase 0..1 of the round: 0 where the fade starts, 1 where it leads to. */
  readonly at: (phase: number) => number;
}

interface Mode {
  /** One pass takes so many times the cue's `dur:`. */
  readonly pace?: number;
  readonly comesBack?: true;
  readonly isEndless?: true;
  /** From one opacity to the other with nothing between. */
  readonly jumps?: true;
}

const MODES: ReadonlyMap<string, Mode> = new Map<string, Mode>([
  ["in", {}],
  ["out", {}],
  ["inout", { comesBack: true }],
  ["pulse", { comesBack: true, isEndless: true }],
  ["pulseslow", { comesBack: true, isEndless: true, pace: 2 }],
  ["pulsefast", { comesBack: true, isEndless: true, pace: 0.5 }],
  ["strobe", { comesBack: true, isEndless: true, pace: 0.1, jumps: true }],
  ["blink", { isEndless: true, jumps: true }],
]);

const halfway: Easing = (progress) => (progress < 0.5 ? 0 : 1);

export interface FadeTimes {
  /** Seconds; of a blink, the whole of it. */
  readonly dur: number;
  /** Seconds between the passes of what goes on for ever. */
  readonly hold: number;
  readonly ease: Easing;
}

/** True for the words that `mode:` takes. */
export function isFadeMode(word: string): boolean {
  return word === "stop" || MODES.has(word);
}

/** Null for a mode that leads nowhere. */
export function shapeOf(mode: string, { dur, hold, ease }: FadeTimes): FadeShape | null {
  const known = MODES.get(mode);
  if (!known) return null;
  const { pace = 1, comesBack = false, isEndless = false, jumps = false } = known;
  const pass = Math.max(0, dur * pace);
  const rest = isEndless && comesBack ? Math.max(0, hold) : 0;
  const seconds = comesBack ? 2 * (pass + rest) : pass;
  const easing = jumps ? halfway : ease;
  return {
    seconds,
    isEndless,
    at(phase) {
      if (!comesBack) return easing(phase);
      const time = phase * seconds;
      const back = time - pass - rest;
      if (back < 0) return easing(time < pass ? time / pass : 1);
      return easing(back < pass ? 1 - back / pass : 0);
    },
  };
}
