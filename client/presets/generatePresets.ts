/*
 * Turns a pattern's points into a sequence with one step per point, and stores positions as
 * presets. The generator passes each point through `saveFromData`, which cleans and rounds it
 * before `saveByKind` keeps it, and then defines the sequence that names those presets.
 */
import type { Presets } from "./engine/makePresets.ts";
import { clamp01, fieldsOf, isNumber } from "./engine/places.ts";
import { saveByKind } from "./items/itemEdits.ts";
import { PATTERNS, type PatternOptions } from "./patterns.ts";

export type PatternName = keyof typeof PATTERNS;

export interface GeneratorOptions extends PatternOptions {
  readonly uid?: string;
  readonly handleId?: string;
  readonly dur?: number;
}

/** Makes sequences that lead a handle along a pattern; without a handle, of presets that others fill in. */
export function makeGenerator({ defineSequence }: Pick<Presets, "defineSequence">) {
  return (pattern: PatternName, name: string, options: GeneratorOptions = {}) => {
    const { points, loop, dur: usualDur } = PATTERNS[pattern];
    const { uid, handleId, dur = usualDur } = options;
    const steps = points(options).map((point, index) => {
      // Steps refer to presets by this name alone, counted from 0: `wave_0`, `wave_1`. It must
      // match what is saved below.
      const preset = `${name}_${index}`;
      if (uid && handleId) saveFromData(preset, { [uid]: { [handleId]: point } });
      return { preset, dur };
    });
    // Whether it loops comes from the pattern, not from the options.
    defineSequence(name, steps, { loop });
    return steps;
  };
}

/** Keeps positions that a script has worked out. */
export function saveFromData(name: string, data: unknown, options: object = {}): boolean {
  const complain = (problem: string) => {
    console.warn(`[controlXY] savePresetFromData: ${problem}`);
    return false;
  };
  if (!name) return complain("name required");
  if (typeof data !== "object" || data === null) return complain("data must be an object");
  const positions = Object.fromEntries(
    Object.entries(data).flatMap(([uid, handles]) => {
      const places = Object.entries(fieldsOf(handles)).filter(
        ([, place]) => typeof place === "object" && place,
      );
      // `_meta` holds notes beside the pads, so it is never taken for one; pads left without
      // places go too.
      if (uid === "_meta" || places.length === 0) return [];
      return [[uid, Object.fromEntries(places.map(([id, place]) => [id, roundPlace(place)]))]];
    }),
  );
  if (Object.keys(positions).length === 0) return complain("no valid position data found");
  // Options are spread last, so they can replace `savedAt` and `source`.
  saveByKind("preset", name, { ...positions, _meta: { savedAt: Date.now(), source: "data", ...options } });
  return true;
}

function roundPlace(place: unknown) {
  const { x, y, p } = fieldsOf(place);
  // A coordinate that is missing or not finite becomes the middle, 0.5; 1.2 becomes 1 and 0.12345
  // becomes 0.123.
  const round = (value: unknown) => Math.round((isNumber(value) ? clamp01(value) : 0.5) * 1000) / 1000;
  return { x: round(x), y: round(y), ...(isNumber(p) && { p: round(p) }) };
}
