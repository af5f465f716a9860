import { happening } from "../core/happening.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { transport } from "../state/transport.ts";
import type { Relocation } from "../transport/jumps/relocate.ts";
import { SAME_PLACE } from "./crossing.ts";
import { edgesOf } from "./cueEdges.ts";
import { refreshPlaces } from "./cuePlaces.ts";
import { nameOfCue } from "./nameOfCue.ts";

/**
 * A cue may lead back to the very place where it begins, as a text can once it is over. It must not fire there again, or the
 * score would never get past it. Answers the cues at `x` that the playhead passes over: the one that has led there, those
 * that did so just `before`, and, where the score stood still for it, all others there that hold or move the score.
 */
export function cuesThatLedBack(
  { x, cause }: Relocation,
  before: ReadonlySet<CueEntry>,
): ReadonlySet<CueEntry> {
  const { event } = happening();
  if (cause !== "cue" || !event) return new Set();
  refreshPlaces(cueState.cues);
  // Each window measures a mark a little differently, and another page may have led here.
  const isHere = (entry: CueEntry) => Math.abs(edgesOf(entry, x)?.leading ?? Number.NaN) <= SAME_PLACE;
  const here = cueState.cues.filter(isHere);
  const leading = here.find((entry) => nameOfCue(entry) === event.cue);
  if (!leading) return new Set();
  const holds = ({ ast }: CueEntry) => CUE_KINDS[ast.type].leads === true;
  const hasStood = !transport.isPlaying || holds(leading);
  return new Set([...before, leading, ...(hasStood ? here.filter(holds) : [])]);
}
