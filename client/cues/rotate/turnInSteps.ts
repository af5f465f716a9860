/*
 * Rotates an element through a list or pattern of angles, either gliding or jumping. The written
 * values become a source of wrapped angles, a walk picks the next target from it, and the list run
 * asks for one step after another until the walk answers null. The steps share `angle`, which
 * holds where the element stands without wrapping; a glide starts from it and leaves it at its
 * end. The angle for waiting is worked out separately from the first written value.
 */
import { alongWalk } from "../../animation/lists/alongWalk.ts";
import { type Step, startListRun } from "../../animation/lists/listRun.ts";
import { readDurations } from "../../animation/lists/stepDurations.ts";
import { type ValueSource, valuesOf, walkThrough } from "../../animation/lists/walk.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import { getEasing } from "../../control/easing.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { shortestArc, wrapAngle } from "./angles.ts";
import { angleOf, reportAngle, sendAngle, turnTo } from "./rotator.ts";

/** Share of a step that the element rests after it, where no `hold:` is written. */
const USUAL_HOLD = 0.25;

/** Turns from angle to angle, by the shorter way. */
export function turnInSteps(stage: Stage, args: ParamsOf<"cueRotate">): Run | null {
  const { element, cfg, life, resumeAt, followSpeed } = stage;
  const { values, dur, ease = "linear", mode = "loop", interp, hold, pauseOnExit = true } = args;
  const angles = anglesOf(values);
  if (!angles) {
    console.warn("[rotate] No value source (values:[] or pattern) for rotateSequence");
    return null;
  }
  const durations = readDurations(dur, 1);
  followSpeed(dur, { baseDur: durations.plain, minDur: 0.25, maxDur: 120 });
  // A list has a finite length, a pattern does not. Turning round, a single pass and the return to
  // the first angle are for lists alone.
  const isList = Number.isFinite(angles.length);
  const walk = walkThrough(angles, {
    turns: isList && (wordOf(mode) === "alternate" || endsAsItBegins(values)),
    passes: isList && wordOf(mode) === "once" ? 1 : 0,
  });
  const jumps = wordOf(interp) === "step";
  // A written `hold:0` is kept, as it is a number. Without a hold, `dur:2` gives a glide of 2
  // seconds and a rest of 0.5; jumps do not use this rest.
  const rest = typeof hold === "number" ? hold : durations.plain * USUAL_HOLD;
  const easing = getEasing(ease);

  /** Counts on past 360, so that its speed can be told. */
  let angle = angleOf(element);
  const turn = (to: number) => {
    angle = to;
    turnTo(element, wrapAngle(to));
  };
  // A jump takes no time to move, so the duration is spent standing at the target instead.
  const jumpTo = (target: number): Step => ({
    seconds: 0,
    hold: durations.next(),
    move() {
      turn(target);
      // `run` is assigned only when `startListRun` has returned, so no step may move before that.
      cfg._currentT = run.getPhase();
      sendAngle(stage, target);
    },
  });
  const glideTo = (target: number): Step => {
    const from = angle;
    // From 350 to 10 the arc is 20, so `angle` ends at 370 while the element is given 10. Taking
    // the plain difference would send it 340 degrees back.
    const arc = shortestArc(wrapAngle(from), target);
    return {
      seconds: durations.next(),
      hold: rest,
      move(progress) {
        turn(from + arc * easing(progress));
        reportAngle(stage, angle, run.getPhase());
      },
    };
  };
  const stepTo = jumps ? jumpTo : glideTo;

  const run = startListRun({
    onEnd: life.dispose,
    speed: () => cfg.speedMultiplier,
    next() {
      // Tells the walk whether a target is where the element already stands. Jumps answer no, so
      // that an equal angle still gets its time.
      const target = walk.next((value) => !jumps && value === wrapAngle(angle));
      if (target === "wait") return { seconds: 0, hold: durations.next(), move() {} };
      if (target !== null) return stepTo(target);
      // Without `pauseOnExit` a finished list puts the element back at its first angle. This comes
      // before the null that ends the run.
      if (!pauseOnExit && isList) turn(angles.draw(0) ?? 0);
      return null;
    },
    ...alongWalk(walk, durations, {
      start: resumeAt ? (waitingAngle(values) ?? 0) : angle,
      // Sets only where the next glide will start; nothing is drawn or sent here.
      standAt(value) {
        angle = value;
      },
      stepTo,
    }),
  });
  if (resumeAt) takeTo(run, resumeAt);
  return run;
}

/** The angle in which the element waits; null for how it was drawn, from where it turns to a single angle. */
export function waitingAngle(values: CueValue | undefined): number | null {
  const list = isNode(values, "pattern") ? values.values : values;
  const angle = Array.isArray(list) && list.length > 0 ? toAngle(list[0]) : Number.NaN;
  return Number.isNaN(angle) ? null : angle;
}

/** What is no number in a list means 0, and ends a pattern. */
function anglesOf(values: CueValue | undefined): ValueSource<number> | null {
  const source = valuesOf(values);
  if (!source) return null;
  const isList = Number.isFinite(source.length);
  return {
    length: source.length,
    draw(index) {
      const value = source.draw(index);
      const angle = value === null && !isList ? Number.NaN : toAngle(value);
      if (Number.isNaN(angle)) return isList ? 0 : null;
      return angle;
    },
  };
}

function toAngle(value: CueValue | undefined): number {
  const drawn = evalMaybeRandom(value);
  // `typeof null` is "object" as well, so a null becomes NaN here and not the 0 that `Number`
  // would make of it.
  const degrees = typeof drawn === "object" ? Number.NaN : Number(drawn);
  return Number.isFinite(degrees) ? wrapAngle(degrees) : Number.NaN;
}

/** Whether a list ends with its first angle: `[0, 90, 0]` swings. */
function endsAsItBegins(values: CueValue | undefined): boolean {
  // Compares the values as written, before any wrapping: `[0, 90, 360]` does not count as ending
  // where it began.
  return Array.isArray(values) && values.length > 1 && values[0] === values.at(-1);
}

function wordOf(value: CueValue | undefined): string {
  return String(value ?? "")
    .trim()
    .toLowerCase();
}
