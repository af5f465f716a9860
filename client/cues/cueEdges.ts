import { measureSpan, readScoreRuler, type WorldSpan } from "../score/worldCoords.ts";
import type { CueEntry } from "../state/cueState.ts";
import { geometry } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import type { Edges } from "./crossing.ts";

/** Boxes read in one frame. An element that was moved by hand is found again after a few frames. */
const BOXES_PER_FRAME = 24;

const spans = new WeakMap<CueEntry, WorldSpan | null>();
let nextToMeasure = 0;

let isMoving: (element: Element) => boolean = () => false;
/** Lets animations say what they are moving: such an element is tested where it was drawn. */
export function setMotionTest(test: (element: Element) => boolean): void {
  isMoving = test;
}

type RegionRule = (entry: CueEntry) => WorldSpan | undefined;
const regionRules: RegionRule[] = [];
/** Lets a cue with an extent of its own say how far its region reaches. */
export function addRegionRule(rule: RegionRule): void {
  regionRules.push(rule);
}

/** Measures what is new, and some of the rest again; every other entry keeps its place in world units. */
export function refreshSpans(entries: readonly CueEntry[]): void {
  const fresh = entries.filter((entry) => !spans.has(entry));
  const ruler = readScoreRuler();
  if (!ruler) return;
  for (const entry of fresh)
    spans.set(entry, isOnStage(entry.element) ? measureSpan(entry.element, ruler) : null);
  const count = Math.min(BOXES_PER_FRAME - fresh.length, entries.length);
  for (let step = 0; step < count; step++) {
    nextToMeasure = (nextToMeasure + 1) % entries.length;
    const entry = entries[nextToMeasure]!;
    if (spans.get(entry) && !isHeldElsewhere(entry.element))
      spans.set(entry, measureSpan(entry.element, ruler));
  }
}

/** Where the cue lies, seen from the playhead; null for one that the playhead never meets. */
export function edgesOf(entry: CueEntry): Edges | null {
  const span = regionOf(entry) ?? spans.get(entry);
  if (!span) return null;
  const { playheadX } = transport;
  return geometry.scrollReversed
    ? { leading: playheadX - span.end, trailing: playheadX - span.start }
    : { leading: span.start - playheadX, trailing: span.end - playheadX };
}

function regionOf(entry: CueEntry): WorldSpan | undefined {
  for (const rule of regionRules) {
    const span = rule(entry);
    if (span) return span;
  }
  return undefined;
}

/** A page lies over the score and does not scroll, so the playhead passes nothing on it. */
function isOnStage(element: Element): boolean {
  return element.closest("#scrollStage") !== null;
}

/** Its box tells where it is carried just now, not where it lives. */
function isHeldElsewhere(element: Element): boolean {
  return isMoving(element) || element.closest(".pin-wrapper[transform]") !== null;
}
