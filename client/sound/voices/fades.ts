/*
 * Turns what a cue gives as a fade into seconds: nested nodes are resolved by recursion down to
 * plain text or numbers, and what cannot be read becomes `fallback`.
 */
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import type { Random } from "../../parser/randomValues.ts";

/** Seconds of a fade as cues write it: seconds, a share such as "10%" of the sound's time, or `rand(…)` between two. */
export function resolveFade(
  value: CueValue | undefined,
  playTime: number,
  fallback = 0,
  random: Random = Math.random,
): number {
  if (value === undefined || value === null) return fallback;
  if (isNode(value, "funcCall")) {
    if (value.name !== "rand" && value.name !== "irand") return fallback;
    // Bounds may be shares and come in either order: with a `playTime` of 8, "50%" and 1 draw
    // between 1 and 4. A missing bound counts as 0.
    const [first = 0, second = 0] = value.args.map((bound) => resolveFade(bound, playTime));
    const drawn = Math.min(first, second) + random() * Math.abs(second - first);
    return value.name === "irand" ? Math.floor(drawn) : drawn;
  }
  if (typeof value === "object") {
    return "value" in value ? resolveFade(value.value as CueValue, playTime, fallback, random) : fallback;
  }
  const text = String(value).trim();
  const share = text.endsWith("%");
  // `Number("")` would be 0, so empty text is made NaN to reach the fallback.
  const number = text === "" ? Number.NaN : Number(share ? text.slice(0, -1) : value);
  if (Number.isNaN(number)) return fallback;
  return share ? (playTime * number) / 100 : number;
}
