import { publish } from "../core/pageGlobals.ts";

/** Cue texts by the uid that they name as `_uid(NAME)`. */
const cueRegistry: Record<string, string> = Object.create(null);

export function registerCueUid(cueExpr: string): void {
  const uid = /_uid\(([^)]+)\)/.exec(cueExpr)?.[1]?.trim();
  if (uid) cueRegistry[uid] = cueExpr;
}

publish({ cueRegistry });
