import { isOscRef, isSignalRef } from "../../control/paramBinding.ts";
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { makePatternGenerator } from "../../parser/patternGenerator.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";

/** What `dur:` says of a list: one length for all steps, or one for each in turn. */
export interface StepDurations {
  /** Seconds of a step that has none of its own. */
  readonly plain: number;
  /** Seconds of the next step. */
  next(): number;
  /** How many steps there were before the present one. */
  count(): number;
  /** Goes on after so many steps, as a page that has begun earlier. */
  goTo(count: number): void;
}

export function readDurations(dur: CueValue | undefined, usual: number): StepDurations {
  const list = Array.isArray(dur) ? { values: dur } : isNode(dur, "pattern") ? dur : null;
  const plain = list ? usual : plainSeconds(dur, usual);
  const steps = list && makePatternGenerator(list);
  let count = -1;
  return {
    plain,
    count: () => Math.max(0, count),
    next() {
      count += 1;
      return toSeconds(evalMaybeRandom(steps?.next() ?? null), plain);
    },
    goTo(to) {
      count = to - 1;
      steps?.reset();
      const begun = Array.isArray(dur) ? to % dur.length : to;
      for (let step = 0; step < begun; step++) steps?.next();
    },
  };
}

/** A duration that follows a signal counts as the low end of its range. */
export function plainSeconds(dur: CueValue | undefined, usual: number): number {
  if (isSignalRef(dur)) return dur.type === "combine" ? usual : toSeconds(dur.range?.[0], usual);
  if (isOscRef(dur)) return toSeconds(dur.range?.[0], usual);
  return toSeconds(evalMaybeRandom(dur), usual);
}

function toSeconds(value: CueValue | undefined, usual: number): number {
  const seconds = typeof value === "object" ? Number.NaN : Number(value);
  return seconds > 0 && Number.isFinite(seconds) ? seconds : usual;
}
