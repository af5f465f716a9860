import { shiftTicking, startTicking, stopTicking } from "../animationClock.ts";
import type { ListRun, RunCounts } from "../run.ts";

/** One step from value to value, and the rest that follows it. Times are seconds at speed 1. */
export interface Step {
  readonly seconds: number;
  readonly hold: number;
  /** Progress 0..1 of the step, even in time. */
  readonly move: (progress: number) => void;
  readonly arrive?: () => void;
}

export interface ListRunOptions {
  /** Asked when a step is over; null ends the run. */
  readonly next: () => Step | null;
  readonly onEnd?: () => void;
  readonly speed?: () => number;
  /** Where the run stands 0..1, from how much of its step is over. */
  readonly phase: (progress: number) => number;
  /** 1 on the pass there, -1 on the pass back; left out by what does not come back. */
  readonly direction?: () => number | undefined;
  /** Left out where nothing ends or changes with them. */
  readonly counts?: () => RunCounts;
  /** Takes the run to a phase: the step there, and how much of it is over. */
  readonly seek: (
    phase: number,
    direction: number,
    counts: RunCounts,
  ) => { readonly step: Step; readonly progress: number } | null;
  /** Rests are no part of a step: they don't count in its phase, and a pause ends them. */
  readonly restsAside?: true;
}

/** The share of its last step that a run tells at its end: a whole step could be taken for the beginning of the next. */
const AT_END = 1 - 1e-6;

/** What a page has slept through is not made up for step by step for ever. */
const MOST_STEPS_A_FRAME = 1000;

/** Takes one step after the other, each from the very moment at which the one before it has ended. */
export function startListRun(options: ListRunOptions): ListRun {
  const { next, speed = () => 1, phase, seek, restsAside } = options;
  let step: Step | null = null;
  /** Seconds of the step that are over. */
  let elapsed = 0;
  let hasArrived = false;
  let wantedDirection: number | undefined;
  let isStopped = false;
  let isPaused = false;
  /** All steps are over, and the run stands where the last one has led. */
  let hasEnded = false;

  const lengthOf = ({ seconds, hold }: Step) => seconds + (restsAside ? 0 : hold);
  const begin = (following: Step | null, at = 0) => {
    step = following;
    elapsed = at;
    hasArrived = false;
    hasEnded = following === null;
  };
  const show = () => {
    if (!step || hasArrived) return;
    if (elapsed < step.seconds) step.move(elapsed / step.seconds);
    else {
      hasArrived = true;
      step.move(1);
      step.arrive?.();
    }
  };
  const tick = (seconds: number) => {
    let left = seconds * Math.max(0, speed());
    for (let count = 0; count < MOST_STEPS_A_FRAME && left >= 0; count++) {
      if (!step) begin(next());
      if (!step) {
        stopTicking(tick);
        options.onEnd?.();
        return;
      }
      elapsed += left;
      left = elapsed - step.seconds - step.hold;
      show();
      if (left >= 0) step = null;
    }
  };
  const run: ListRun = {
    kind: "list",
    pause() {
      isPaused = true;
      stopTicking(tick);
      if (restsAside && hasArrived) step = null;
    },
    play(since) {
      isPaused = false;
      if (!isStopped) startTicking(tick, since);
    },
    stop() {
      isStopped = true;
      stopTicking(tick);
    },
    getPhase() {
      const length = step ? lengthOf(step) : 0;
      if (hasEnded) return phase(AT_END);
      return phase(length > 0 ? Math.min(1, elapsed / length) : step ? 1 : 0);
    },
    getCounts: () => options.counts?.() ?? {},
    setPhase(to, counts = {}) {
      const found = seek(to, wantedDirection ?? options.direction?.() ?? 1, counts);
      wantedDirection = undefined;
      if (!found) return;
      begin(found.step, found.progress * lengthOf(found.step));
      show();
      // A run that had come to its end here goes on elsewhere.
      if (!isPaused) run.play();
    },
    shift: (seconds) => shiftTicking(tick, seconds),
    getDirection: () => options.direction?.(),
    setDirection(to) {
      wantedDirection = to < 0 ? -1 : 1;
    },
  };
  startTicking(tick);
  return run;
}
