import type { CueValue } from "../../parser/ast.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { numberIn } from "../../sound/voices/steps.ts";

type Range = readonly [low: number, high: number];

/** Between which ends a synth's values stay, whatever is written. */
export const RANGES = {
  /** Hz. */
  pitch: [1, 20_000],
  cutoff: [20, 20_000],
  resonance: [0.0001, 30],
  level: [0, 0.25],
  pan: [-1, 1],
  /** Seconds. */
  glide: [0, 10],
} as const satisfies Record<string, Range>;

/** Of a synth that names none. */
export const USUAL_LEVEL = 0.08;

/** Keeps a value within its range. What is no number counts as the lowest. */
export function within([low, high]: Range, value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? Math.min(high, Math.max(low, value)) : low;
}

/** A number, the text of one, or a random one, drawn now. */
export function drawNumber(value: CueValue | undefined): number | undefined {
  const drawn = evalMaybeRandom(value);
  return drawn === true ? 1 : numberIn(drawn);
}

/** Anything but nothing, `false`, 0 and an empty text. */
export function isOn(value: CueValue | undefined): boolean {
  return Boolean(value);
}
