/*
 * Turns a parsed value into short text. Lists and patterns come back to `formatOverlayValue` for
 * each of their values through `listed`, so nesting works to any depth, and plain numbers end at
 * `fmtNum`.
 */
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";

/** A cue's value as performers read it: `rand(0.2,0.8)`, `Pseq[1,2]×4`. */
export function formatOverlayValue(value: CueValue | undefined): string {
  if (value === undefined || value === null) return "?";
  if (Array.isArray(value)) return `[${listed(value)}]`;
  // Arguments are written as they are, without rounding, unlike the values of a list.
  if (isNode(value, "funcCall")) return `${value.name}(${value.args.map(String).join(",")})`;
  if (isNode(value, "rand") || isNode(value, "irand")) return `${value.type}(${value.min},${value.max})`;
  if (isNode(value, "pattern"))
    return `${value.name}[${listed(value.values)}]${formatPatternRepeats(value.repeats)}`;
  if (typeof value === "object") return JSON.stringify(value);
  return String(fmtNum(value));
}

export function formatPatternRepeats(repeats: CueValue | undefined): string {
  if (repeats === undefined || repeats === null) return "";
  return `×${repeats === Number.POSITIVE_INFINITY ? "inf" : repeats}`;
}

/** At most two decimals; what is no number stays as it is. */
export function fmtNum<Value>(value: Value): Value | number {
  // Blank text is kept out, since `Number` would turn it into 0.
  const isText = typeof value === "string" && value.trim() !== "";
  const number = typeof value === "number" || isText ? Number(value) : Number.NaN;
  // 0.333 becomes 0.33, and 0.50 becomes 0.5 because the fixed text is read back as a number.
  // Infinity stays as it is.
  return Number.isFinite(number) ? Number(number.toFixed(2)) : value;
}

function listed(values: readonly CueValue[]): string {
  return values.map(formatOverlayValue).join(",");
}
