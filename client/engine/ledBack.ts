import { happening } from "../core/happening.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { transport } from "../state/transport.ts";
import type { Relocation } from "../transport/jumps/relocate.ts";
import { SAME_PLACE } from "./crossing.ts";
import { edgesOf, refreshPlaces } from "./cuePlaces.ts";
import { nameOfCue } from "./nameOfCue.ts";

/**
 * The cues that begin where the playhead has landed, and have had their turn there: one of them has led it back, as a text
 * does at whose end its own passage starts, or pages that return to where the score has stood for them. They would do so for
 * ever, also in turns: `before` have led back here until now.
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
