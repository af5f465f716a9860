import { STARTERS } from "./kinds/families.ts";
import { parseCondition } from "./signalReferences.ts";

export const KNOWN_TRIGS: ReadonlySet<string> = new Set(STARTERS);

/** True when a `trig:` value names a source object, in any letter case. */
export function isObjectTrig(value: unknown): value is string {
  if (typeof value !== "string" || value.trim() === "") return false;
  return !KNOWN_TRIGS.has(value.toLowerCase()) && !parseCondition(value)?.op;
}
