import type { CueAst } from "../parser/ast.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import type { WorldSpan } from "../score/worldCoords.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { geometry, referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { isOnePlace, landedBy } from "../transport/jumps/landing.ts";
import { type Edges, isInside, SAME_PLACE } from "./crossing.ts";
import { placeOf } from "./cuePlaces.ts";

/** Where the cue lies, seen from the playhead; null for one that the playhead never meets. */
export function edgesOf(entry: CueEntry, playheadX = transport.playheadX): Edges | null {
  const place = placeOf(entry);
  return place ? edgesOfSpan(place, playheadX, entry.ast) : null;
}

/** Where a span of the score lies, seen from the playhead. What begins right there but is still to come is just ahead. */
export function edgesOfSpan(place: WorldSpan, playheadX = transport.playheadX, cue?: CueAst): Edges {
  const start = distance(place.start, playheadX);
  const end = distance(place.end, playheadX);
  const [leading, trailing] = geometry.scrollReversed ? [-end, -start] : [start, end];
  if (!isInside({ leading, trailing })) return { leading, trailing };
  // No playhead can stand beyond the score's edges: at the first, what is drawn there is still to come, at the last over.
  const [atStart, atEnd] = [playheadX <= 0, playheadX >= referenceWidth()];
  const isFirst = geometry.scrollReversed ? atEnd : atStart;
  if (isFirst || (leading > -SAME_PLACE && isPlayedFrom(playheadX, cue))) return { leading: NEXT, trailing };
  return { leading, trailing: atStart || atEnd ? -NEXT : trailing };
}

/** How far ahead, in world units, something lies that begins at the playhead and is still to come. */
const NEXT = 1e-6;

/**
 * Whether what begins exactly at this place belongs to what is played from there: the playhead has landed on it.
 * Where a performer wanted to go, nothing leads elsewhere at once.
 */
function isPlayedFrom(x: number, cue?: CueAst): boolean {
  const cause = landedBy(x);
  return cause !== null && (!cue || !CUE_KINDS[cue.type].leads || (cause === "cue" && !isJump(cue)));
}

/** A jump that is drawn where a passage begins ends the one before it: whoever lands there would never play a note. */
const isJump = (cue: CueAst): boolean => cue.type === "cueNav" && cue.target !== null;

/** Whether the playhead is in the region of an element's cue; null for one that it never meets. */
export function isPlayheadAt(element: Element | null, type: CueAst["type"]): boolean | null {
  const entry = cueOn(element, type);
  const edges = entry && edgesOf(entry);
  return edges ? isInside(edges) : null;
}

/** The cue of this kind on an element. It is not found by its tree, since what others tell of it is another one. */
export function cueOn(element: Element | null, type: CueAst["type"]): CueEntry | undefined {
  return cueState.cues.find((cue) => cue.element === element && cue.ast.type === type);
}

const distance = (x: number, playheadX: number) => (isOnePlace(x, playheadX) ? 0 : x - playheadX);
