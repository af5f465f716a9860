import { within01 } from "../../common/within01.ts";
import { shiftTicking, startTicking, stopTicking } from "./animationClock.ts";
import type { LoopRun, RunCounts } from "./run.ts";

export interface LoopOptions {
  /** Seconds of one pass at speed 1: of a round, or of going there where the loop also comes back. */
  readonly dur: number;
  /** How many rounds there are; 0 for no end. */
  readonly loop?: number;
  /** Read in every frame; left out, 1. Below 0 the loop runs backwards. */
  readonly getSpeed?: () => number;
  /** `phase` is 0..1 of the pass, `dt` the real seconds since the last call. */
  readonly onTick: (phase: number, dt: number, direction: number) => void;
  readonly onLoopComplete?: () => void;
  readonly onDirectionChange?: (direction: number) => void;
  /** All rounds are over. */
  readonly onComplete?: () => void;
}

export interface AnimLoop extends LoopRun {
  start(): void;
  /** The length of a round from now on, in seconds. */
  setDur(seconds: number): void;
  /** Back to the beginning of the first round. */
  reset(): void;
}

/** What a page has slept through is not caught up round by round for ever. */
const MOST_ROUNDS_A_FRAME = 1000;
const SHORTEST_ROUND = 0.001;

/** Runs round and round. */
export function createAnimationLoop(options: LoopOptions): AnimLoop {
  return makeLoop(options, false);
}

/** Runs there and back: both passes together make a round. */
export function createAlternatingLoop(options: LoopOptions): AnimLoop & { setDirection(to: number): void } {
  return makeLoop(options, true);
}

function makeLoop(options: LoopOptions, alternates: boolean): AnimLoop & { setDirection(to: number): void } {
  const { loop: rounds = 0, getSpeed = () => 1 } = options;
  let dur = Math.max(SHORTEST_ROUND, options.dur);
  let phase = 0;
  let direction = 1;
  let roundsDone = 0;
  let isStopped = false;

  const tick = (seconds: number) => {
    const speed = getSpeed() || 0;
    let left = seconds;
    for (let round = 0; speed !== 0 && round < MOST_ROUNDS_A_FRAME; round++) {
      const ahead = ((speed > 0 ? 1 - phase : phase) * dur) / Math.abs(speed);
      if (left < ahead) break;
      left -= ahead;
      const endsRound = !alternates || direction < 0;
      // Who joins others after their last round is there already.
      if (endsRound && !(rounds > 0 && roundsDone >= rounds)) roundsDone += 1;
      if (rounds > 0 && roundsDone >= rounds) {
        phase = speed > 0 ? 1 : 0;
        run.stop();
        options.onTick(phase, seconds - left, direction);
        options.onComplete?.();
        return;
      }
      phase = speed > 0 ? 0 : 1;
      if (alternates) {
        direction = -direction;
        options.onDirectionChange?.(direction);
      }
      if (endsRound) options.onLoopComplete?.();
      if (isStopped) return;
    }
    phase = within01(phase + (speed * left) / dur);
    options.onTick(phase, seconds, direction);
  };
  const run = {
    kind: "loop" as const,
    start() {
      isStopped = false;
      startTicking(tick);
    },
    stop() {
      isStopped = true;
      stopTicking(tick);
    },
    pause: () => stopTicking(tick),
    play(since?: number) {
      if (!isStopped) startTicking(tick, since);
    },
    shift: (seconds: number) => shiftTicking(tick, seconds),
    getPhase: () => phase,
    getCounts: () => ({ round: roundsDone }),
    setPhase(to: number, { round = roundsDone }: RunCounts = {}) {
      // After its last round a run stands at the end, not at the beginning of another.
      phase = rounds > 0 && round >= rounds ? 1 : within01(to);
      roundsDone = round;
    },
    getDirection: () => (alternates ? direction : undefined),
    setDirection(to: number) {
      direction = to < 0 ? -1 : 1;
    },
    setDur(seconds: number) {
      dur = Math.max(SHORTEST_ROUND, seconds);
    },
    reset() {
      phase = 0;
      roundsDone = 0;
      direction = 1;
    },
  };
  return run;
}
