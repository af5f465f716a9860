import { publish } from "../core/pageGlobals.ts";
import { cueState } from "../state/cueState.ts";
import type { Firing } from "./defineCue.ts";

/** Cue texts by the uid that they name as `_uid(NAME)`. */
const cueRegistry: Record<string, string> = Object.create(null);

export function registerCueUid(cueExpr: string): void {
  const uid = /_uid\(([^)]+)\)/.exec(cueExpr)?.[1]?.trim();
  if (uid) cueRegistry[uid] = cueExpr;
}

/** True for an element with a cue that the playhead fires, on every client at the same place. */
function isRegisteredCueElement(element: Element | null): boolean {
  return element !== null && cueState.cues.some((entry) => entry.element === element);
}

const firedByMotion = new WeakSet<Element>();

/** For elements whose cues a moving object fires: it moves on every device alike. */
export function noteFiredByMotion(element: Element): void {
  firedByMotion.add(element);
}

/**
 * Whether every device fires the cue by itself, as the playhead and moving objects make them do; a hand fires it on
 * one alone.
 */
export function isFiredByAll({ element, byClick }: Pick<Firing, "element" | "byClick">): boolean {
  if (byClick || !element) return false;
  return isRegisteredCueElement(element) || firedByMotion.has(element);
}

publish({ cueRegistry });
