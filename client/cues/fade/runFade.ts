import { type Step, startListRun } from "../../animation/lists/listRun.ts";
import type { ListRun } from "../../animation/run.ts";
import type { FadeShape } from "./fadeShape.ts";

interface FadeRunOptions {
  /** Seconds before the first round. */
  readonly delay: number;
  readonly speed: () => number;
  /** Takes how far the fade has come, 0..1, and the phase 0..1 of its round. */
  readonly show: (share: number, phase: number) => void;
  readonly end: () => void;
}

/** Goes through its rounds, and stays where the last one ends. */
export function runFade(shape: FadeShape, { delay, speed, show, end }: FadeRunOptions): ListRun {
  let step: Step | null = null;
  let isOver = false;
  const wait: Step = { seconds: 0, hold: delay, move() {} };
  const round: Step = {
    seconds: shape.seconds,
    hold: 0,
    move: (phase) => show(shape.at(phase), phase),
    arrive() {
      if (shape.isEndless || isOver) return;
      isOver = true;
      end();
    },
  };
  return startListRun({
    next() {
      step = step === null && delay > 0 ? wait : round;
      return isOver ? null : step;
    },
    speed,
    phase: (progress) => (isOver ? 1 : step === round ? progress : 0),
    seek(phase) {
      isOver = false;
      step = round;
      return { step: round, progress: phase };
    },
  });
}
