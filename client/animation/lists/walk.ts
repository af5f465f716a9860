import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { makePatternGenerator } from "../../parser/patternGenerator.ts";
import { LIST_START, type ListPlace, nextPlace, phaseOf, placeAt } from "./listOrder.ts";

/** What a run takes its values from. */
export interface ValueSource<Value> {
  /** How many values make one pass through a list; Infinity for a pattern, which knows its own end. */
  readonly length: number;
  /** The value at an index of the list, or a pattern's next one; null when there are no more. */
  readonly draw: (index: number) => Value | null;
}

/** Goes through the values of a source, and finds its place again where another page has it. */
export interface Walk<Value> {
  /** The next value for which the run has to move; null at the end, and "wait" when there is none such. */
  next(isThere?: (value: Value) => boolean): Value | "wait" | null;
  phase(progress: number): number;
  direction(): number | undefined;
  /** Passes that are over. */
  round(): number;
  /** The value that the run heads for at a phase, and the one before: "start" where it began, null for wherever it is. */
  seek(
    phase: number,
    direction: number,
    round?: number,
  ): { value: Value; before: Value | "start" | null; progress: number } | null;
}

interface WalkOptions {
  /** There and back, not round and round. */
  readonly turns?: boolean;
  /** Passes through the list, 0 for no end. */
  readonly passes?: number;
  /** The last pass ends at the first value again. */
  readonly comesRound?: boolean;
}

/** How many values of a pattern may be alike before the run waits. */
const ALIKE_IN_PATTERN = 8;

export function walkThrough<Value>(
  { length, draw }: ValueSource<Value>,
  { turns = false, passes = 0, comesRound = false }: WalkOptions = {},
): Walk<Value> {
  let place: ListPlace | null = null;
  let current: Value | null = null;
  const isList = Number.isFinite(length);
  return {
    next(isThere = () => false) {
      for (let alike = isList ? Math.max(2, length) : ALIKE_IN_PATTERN; alike > 0; alike--) {
        const next = place ? nextPlace(place, length, turns) : LIST_START;
        const isBack = comesRound && !turns && next.index === 0 && next.passes === passes;
        if (passes > 0 && next.passes >= passes && !isBack) return null;
        place = next;
        current = draw(place.index);
        if (current === null || !isThere(current)) return current;
      }
      return "wait";
    },
    phase: (progress) => (isList && place ? phaseOf(place, progress, length) : progress),
    direction: () => (turns ? place?.direction : undefined),
    round: () => place?.passes ?? 0,
    seek(phase, direction, round = place?.passes ?? 0) {
      // Where a pattern stands only its own page knows.
      if (!isList) return current === null ? null : { value: current, before: null, progress: phase };
      const found = placeAt(phase, turns ? direction : 1, length);
      place = { ...found.place, passes: round };
      current = draw(place.index);
      if (current === null) return null;
      const before = place.index - place.direction;
      const isEnd = before < 0 || before >= length;
      const isFirst = before < 0 && round === 0;
      const from = isFirst ? "start" : draw(isEnd && turns ? place.index : (before + length) % length);
      return { value: current, before: from, progress: found.progress };
    },
  };
}

/** Takes a cue's value as a list, a pattern or a list of one; null for none, or for an empty one. */
export function valuesOf(written: CueValue | undefined): ValueSource<CueValue> | null {
  if (written === undefined || written === null) return null;
  if (isNode(written, "pattern")) {
    const steps = makePatternGenerator(written);
    return steps && { length: Number.POSITIVE_INFINITY, draw: () => steps.next() };
  }
  const list: readonly CueValue[] = Array.isArray(written) ? written : [written];
  return list.length > 0 ? { length: list.length, draw: (index) => list[index % list.length] ?? null } : null;
}
