import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { makePatternGenerator } from "../../parser/patternGenerator.ts";
import { evalMaybeRandom, type Random } from "../../parser/randomValues.ts";

/** A number that the cue writes once, or as a list or pattern from which each grain takes the next. */
export interface Steps {
  readonly first: number;
  readonly isVaried: boolean;
  /** What follows `current`: the same for a single number, and where a step is no number. */
  next(current: number): number;
}

/** `usual` holds where the cue writes nothing or no number. */
export function readSteps(written: CueValue | undefined, usual: number, random: Random = Math.random): Steps {
  const pattern = isNode(written, "pattern") ? written : Array.isArray(written) && { values: written };
  const generator = pattern ? makePatternGenerator(pattern, random) : null;
  if (!generator) {
    const isMissing = written === undefined || written === null || written === "";
    const first = isMissing ? usual : toNumber(written, usual, random);
    return { first, isVaried: false, next: (current) => current };
  }
  // A pattern that has ended gives null, which counts as 0.
  const draw = (otherwise: number) => toNumber(generator.next(), otherwise, random);
  return { first: draw(usual), isVaried: true, next: draw };
}

function toNumber(value: CueValue, otherwise: number, random: Random): number {
  const number = Number(evalMaybeRandom(value, random));
  return Number.isFinite(number) ? number : otherwise;
}

/** The slowest and the fastest rate that browsers play. */
const SLOWEST = 0.0625;
const FASTEST = 16;

/** A file plays forwards only, and never stands still. */
export function toRate(speed: number): number {
  return Math.min(FASTEST, Math.max(SLOWEST, Math.abs(speed) || 1));
}
