import type { CueAst } from "../parser/ast.ts";
import { holdsMotion, isInMotion, measureAtRest } from "../score/motion.ts";
import { onMoved } from "../score/movedElements.ts";
import { isOnScore, readScoreRuler, type ScoreRuler, type WorldSpan } from "../score/worldCoords.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { geometry, onRescaled, referenceWidth } from "../state/geometry.ts";
import { measureRegion } from "./cueRegion.ts";

/** Cues measured again in one frame: what a script has moved without a word is found at its new place soon after. */
const MEASURED_PER_FRAME = 12;

/** Places in world units, which hold for as long as nothing moves the element itself; null while it is hidden. */
const places = new WeakMap<CueEntry, WorldSpan | null>();
let nextToMeasure = 0;

/** Keeps what a scan has measured, so that the next frame need not. */
export function noteCuePlace(entry: CueEntry, place: WorldSpan | null): void {
  places.set(entry, place);
}

/** Has a cue measured again in the next frame, since its region has changed. */
export function forgetPlace(entry: CueEntry): void {
  places.delete(entry);
}

/** Measures what has no place yet. */
export function refreshPlaces(entries: readonly CueEntry[]): void {
  measureAll(entries.filter((entry) => !places.has(entry)));
}

/** Measures a few cues again. Asked before a frame has moved anything, since a layout for them alone takes long. */
export function refreshSomePlaces(entries: readonly CueEntry[]): void {
  const turns = Math.min(MEASURED_PER_FRAME, entries.length);
  const due = Array.from({ length: turns }, (_, turn) => entries[(nextToMeasure + turn) % entries.length]!);
  nextToMeasure += turns;
  measureAll(due.filter(({ element }) => !isCarried(element) && !holdsMotion(element)));
}

function measureAll(due: readonly CueEntry[]): void {
  const ruler = due.length > 0 ? readScoreRuler() : null;
  if (ruler) for (const entry of due) noteCuePlace(entry, measurePlace(entry.element, entry.ast, ruler));
}

/** The span of the score in which the playhead meets the cue; null where it never does. */
export function measurePlace(element: Element, cue: CueAst, ruler: ScoreRuler): WorldSpan | null {
  if (!isOnScore(element)) return null;
  const measure = () => measureRegion(element, cue, ruler);
  // The box of a group changes with its moving members, which are elsewhere on each screen.
  return holdsMotion(element) ? measureAtRest(element, measure) : measure();
}

/** The place that was measured last; null for a cue that the playhead never meets, undefined before the first measure. */
export const placeOf = (entry: CueEntry): WorldSpan | null | undefined => places.get(entry);

/** The world position at which the playhead, playing forwards, meets the cue; null for one that it never meets. */
export function meetingPlaceOf(entry: CueEntry): number | null {
  if (!places.has(entry)) refreshPlaces([entry]);
  const place = places.get(entry);
  if (!place) return null;
  return geometry.scrollReversed ? place.end : place.start;
}

/** Whether the cue lies beside the drawing's page, where no playhead comes. */
export function isOffPage(entry: CueEntry): boolean {
  const place = places.get(entry);
  return place ? place.start >= referenceWidth() || place.end <= 0 : false;
}

/** Whether the element is in motion, so that its box does not tell where it belongs. */
function isCarried(element: Element): boolean {
  return isInMotion(element) || element.closest(".pin-wrapper[transform]") !== null;
}

onMoved(({ element }) => {
  for (const entry of cueState.cues)
    if (element.contains(entry.element) && !isCarried(entry.element)) forgetPlace(entry);
});
onRescaled((factor, _, drawn) => {
  for (const entry of cueState.cues) {
    if (entry.homeWorldX !== null) entry.homeWorldX = entry.homeWorldX * factor + drawn;
    forgetPlace(entry);
  }
});
