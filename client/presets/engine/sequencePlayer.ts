import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { type Step, stepTime } from "./sequenceRules.ts";

export interface Played {
  readonly name: string;
  readonly steps: readonly Step[];
  /** How many times it is played. */
  readonly loop: number;
  /** For steps without their own; in seconds. */
  readonly dur: number;
  readonly ease: unknown;
  /** A cue has begun it, on every page. */
  readonly isEverybodys: boolean;
}

export interface Playing extends Played {
  /** Steps played in this pass. */
  currentStep: number;
  loopCount: number;
  running: boolean;
  stopped: boolean;
}

const LONGEST_DELAY_MS = 1000;

interface Answers {
  /** `at`: when it was due, in ms of the page's clock. */
  step(step: Required<Step>, at: number, playing: Playing): void;
  complete(playing: Playing): void;
}

/**
 * Plays one sequence at a time. Each step is due so long after the last one was, not after it came: so pages that begin
 * together stay together.
 */
export function makeSequencePlayer(answers: Answers) {
  let playing: Playing | null = null;
  let timer: Timer | undefined;

  function goOn(due: number): void {
    let time = due;
    while (playing) {
      const present = playing;
      const step = takeStep(present);
      if (!step) return;
      const now = performance.now();
      const next = time + stepTime(step.dur);
      // What a device has slept through is over, and is not made up for.
      if (next > now - LONGEST_DELAY_MS) {
        answers.step(step, time, present);
        // Whoever hears of a step may have ended it.
        if (playing === present) timer = runAfter(next - now, () => goOn(next));
        return;
      }
      time = next;
    }
  }

  /** Null when the last pass is over. */
  function takeStep(present: Playing): Required<Step> | null {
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
    const { preset, dur = present.dur, ease = present.ease } = steps[present.currentStep++]!;
    return { preset, dur, ease };
  }

  function end(): Playing | null {
    const ended = playing;
    callOff(timer);
    if (ended) Object.assign(ended, { running: false, stopped: true });
    playing = null;
    return ended;
  }

  return {
    playing: () => playing,
    play(played: Played): void {
      end();
      playing = { ...played, currentStep: 0, loopCount: 0, running: true, stopped: false };
      goOn(performance.now());
    },
    stop: end,
  };
}
