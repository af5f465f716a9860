import type { CueValue, PatternValue } from "../../parser/ast.ts";
import { makePatternGenerator, type PatternGenerator, stepsIn } from "../../parser/patternGenerator.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { onProject } from "../../state/projectLife.ts";

/** A value that a voice draws for each of its plays: a number stays, a list and a pattern go on. */
export interface Steps {
  /** For the first play; 0 for what is no place in a file. */
  readonly first: number;
  /** For each further one. Undefined when the value stays as it is. */
  next(): number | undefined;
}

export function stepsOf(value: CueValue | undefined): Steps {
  const generator = stepsIn(value);
  const first = numberIn(evalMaybeRandom(generator ? generator.next() : (value ?? null)));
  return {
    first: first !== undefined && first >= 0 ? first : 0,
    next() {
      if (!generator) return undefined;
      const step = generator.next();
      const number = step === null ? 0 : numberIn(evalMaybeRandom(step));
      return number !== undefined && number >= 0 ? number : undefined;
    },
  };
}

interface SharedSpeed {
  readonly pattern: string;
  readonly generator: PatternGenerator | null;
}

const speeds = new Map<string, SharedSpeed>();
onProject("opening", () => speeds.clear());

/** The next speed of a pattern that all voices of a cue step through together; 1 when it holds none. */
export function nextSpeedPatternValue(key: string, value: PatternValue): number {
  const pattern = JSON.stringify(value);
  const known = speeds.get(key);
  const step = known?.pattern === pattern ? (known.generator?.next() ?? null) : null;
  return speedIn(step ?? beginSpeeds(key, pattern, value)?.next() ?? null);
}

/** An edited pattern starts from its beginning, and so does one that has run out. */
function beginSpeeds(key: string, pattern: string, value: PatternValue): PatternGenerator | null {
  const generator = makePatternGenerator(value);
  speeds.set(key, { pattern, generator });
  return generator;
}

/** 1 for 0 and for whatever is no number. */
export function speedIn(value: CueValue | undefined): number {
  return numberIn(evalMaybeRandom(value ?? null)) || 1;
}

/** Undefined for what is neither a finite number nor the text of one. */
export function numberIn(value: CueValue | undefined): number | undefined {
  const isText = typeof value === "string" && value.trim() !== "";
  const number = typeof value === "number" || isText ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}
