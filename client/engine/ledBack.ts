import { cueParameter } from "../parser/cueParameter.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { marks } from "../state/rehearsalMarks.ts";
import { isNear, type Relocation, withinScore } from "../transport/jumps/relocate.ts";
import { SAME_PLACE } from "./crossing.ts";
import { edgesOf, refreshPlaces } from "./cuePlaces.ts";

/**
 * The cues that begin where the playhead has landed, and have led it there themselves. They would do so for ever: a
 * countdown at whose end its own passage starts, or the pause and the pages for which the score has just stood there.
 */
export function cuesThatLedBack(
  { from, x, cause }: Relocation,
  hasBegun: (entry: CueEntry) => boolean,
): ReadonlySet<CueEntry> {
  if (cause !== "cue") return new Set();
  refreshPlaces(cueState.cues);
  const hasLed = (entry: CueEntry) =>
    CUE_KINDS[entry.ast.type].leads
      ? isNear(from, x)
      : hasBegun(entry) && isNext(withinScore(marks.rehearsalMarks[goalOf(entry)]?.x ?? Number.NaN) - x);
  const isHere = (entry: CueEntry) => isNext(edgesOf(entry, x)?.leading ?? Number.NaN);
  return new Set(cueState.cues.filter((entry) => isHere(entry) && hasLed(entry)));
}

/** Each window measures a mark a little differently, and another page may have led here. */
const isNext = (distance: number) => Math.abs(distance) <= SAME_PLACE;

/** The mark to which the score goes once the cue is over. */
function goalOf({ ast }: CueEntry): string {
  return /^\s*nav\(\s*\w+@([^,)]+)/.exec(String(cueParameter(ast, "next")))?.[1]?.trim() ?? "";
}
