import type { PressAnswers } from "../ui/presses.ts";
import { answerTo, type ClickKind } from "./clickRules.ts";

/** Time in which a second click makes a double click of the first. */
const DOUBLE_CLICK_MS = 300;

/** What a performer plays by hand. */
export interface Instrument {
  readonly kind: ClickKind;
  isSounding(): boolean;
  /** A click that waited whether another one follows: a single voice pauses or goes on by it. */
  play(): void;
  /** A click that adds a voice. */
  add(): void;
  stop(): void;
  stopOldest(): void;
}

/**
 * Answers to a performer's presses: a click plays, or pauses what sounds and lets it go on; a double click or a long
 * press stops all of it. Several areas can share the clicks of one instrument.
 */
export function answerTaps(instrument: () => Instrument | null) {
  let lastAt = Number.NEGATIVE_INFINITY;
  let pending: ReturnType<typeof setTimeout> | undefined;

  function forget(): void {
    clearTimeout(pending);
    lastAt = Number.NEGATIVE_INFINITY;
  }

  return {
    forget,
    hold() {
      const played = instrument();
      if (!played || played.kind === "film" || !played.isSounding()) return false;
      played.stop();
      forget();
      return true;
    },
    click({ shiftKey }) {
      const played = instrument();
      if (!played) return;
      const now = performance.now();
      const isSecond = now - lastAt < DOUBLE_CLICK_MS;
      const { kind } = played;
      const answer = answerTo({ kind, isSounding: played.isSounding(), isSecond, withShift: shiftKey });
      forget();
      if (answer === "stop") {
        played.stop();
        return;
      }
      lastAt = now;
      if (answer === "wait") pending = setTimeout(() => instrument()?.play(), DOUBLE_CLICK_MS);
      else if (answer === "fire") played.add();
      else played.stopOldest();
    },
  } satisfies PressAnswers & { forget(): void };
}
