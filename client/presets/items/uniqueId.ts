import { randomSuffix } from "../../../common/randomSuffix.ts";

/** Unique among the items of all performers. */
export function uniqueId(prefix = "xy"): string {
  return `${prefix}_${Date.now().toString(36)}_${(randomSuffix() + randomSuffix()).slice(0, 8)}`;
}
