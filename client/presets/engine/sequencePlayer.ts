import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { roomNow } from "../../transport/room/roomNow.ts";
import { placeAfter, stepTime } from "./sequenceRules.ts";
import type { Positions } from "./target.ts";

export interface PlayedStep<Place> {
  readonly preset: string;
  readonly positions: Positions<Place>;
  /** Seconds. */
  readonly dur: number;
  readonly ease: unknown;
}

/** Instants are those of the room's clock. */
export interface Playing<Place> {
  readonly name: string;
  readonly steps: readonly PlayedStep<Place>[];
  /** How many times it is played. */
  readonly loop: number;
  begunAt: number;
  /** When the next step is. */
  due: number;
  /** Steps played in this pass. */
  currentStep: number;
  loopCount: number;
  running: boolean;
  stopped: boolean;
}

const LONGEST_DELAY_MS = 1000;

interface Due<Place> {
  readonly at: number;
  /** For a page that joins in: where the others set out at that moment. */
  readonly from: Positions<Place> | undefined;
}

interface Answers<Place> {
  step(step: PlayedStep<Place>, due: Due<Place>, playing: Playing<Place>): void;
  complete(playing: Playing<Place>): void;
}

/**
 * Plays one sequence at a time. Each step is due so long after the last one was, not after it came: so pages that begin
 * together stay together, and one that begins later finds its place among them.
 */
export function makeSequencePlayer<Place>(answers: Answers<Place>) {
  let playing: Playing<Place> | null = null;
  let timer: Timer | undefined;

  function goOn(from?: Positions<Place>): void {
    while (playing) {
      const present = playing;
      const step = takeStep(present);
      if (!step) return;
      const at = present.due;
      present.due = at + stepTime(step.dur);
      // What a device has slept through is over, and is not made up for.
      if (present.due <= roomNow() - LONGEST_DELAY_MS) continue;
      answers.step(step, { at, from }, present);
      // A listener may have ended it.
      if (playing === present) timer = runAfter(present.due - roomNow(), goOn);
      return;
    }
  }

  /** Null when the last pass is over. */
  function takeStep(present: Playing<Place>): PlayedStep<Place> | null {
    const { steps, loop } = present;
    if (present.currentStep >= steps.length) {
      present.loopCount++;
      if (steps.length === 0 || present.loopCount >= loop) {
        end();
        answers.complete(present);
        return null;
      }
      present.currentStep = 0;
    }
    return steps[present.currentStep++]!;
  }

  function end(): Playing<Place> | null {
    const ended = playing;
    callOff(timer);
    if (ended) Object.assign(ended, { running: false, stopped: true });
    playing = null;
    return ended;
  }

  return {
    playing: () => playing,

    /** From where it is by now; answers false when it is over. */
    play(played: Pick<Playing<Place>, "name" | "steps" | "loop" | "begunAt">): boolean {
      end();
      const { steps, loop, begunAt } = played;
      const place = placeAfter(roomNow() - begunAt, steps, loop);
      if (!place) return false;
      const { currentStep, loopCount, since } = place;
      const before = loopCount > 0 || currentStep > 0 ? steps.at(currentStep - 1) : undefined;
      playing = { ...played, currentStep, loopCount, due: begunAt + since, running: true, stopped: false };
      goOn(before?.positions);
      return true;
    },

    stop: end,

    /** The room's clock counts from elsewhere. */
    shift(ms: number): void {
      if (!playing) return;
      playing.begunAt += ms;
      playing.due += ms;
    },
  };
}
