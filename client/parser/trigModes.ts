import { parseCondition } from "./signalReferences.ts";

/** The words after `trig:` that name a way to fire; any other word is the uid of an object that passes by. */
export const KNOWN_TRIGS: ReadonlySet<string> = new Set([
  "auto",
  "playhead",
  "click",
  "touch",
  "osc",
  "midi",
  "edge",
  "manual",
  "none",
  "toggle",
  "extent",
]);

/** True when a `trig:` value names a source object, in any letter case. */
export function isObjectTrig(value: unknown): value is string {
  if (typeof value !== "string" || value.trim() === "") return false;
  return !KNOWN_TRIGS.has(value.toLowerCase()) && !parseCondition(value)?.op;
}
