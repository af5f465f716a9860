import { readTdelay } from "../parser/cueParameter.ts";
import { isRendered } from "../score/isRendered.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { referenceWidth } from "../state/geometry.ts";
import { unitsBetween } from "../state/scoreDirection.ts";
import { transport } from "../state/transport.ts";
import { isCorrection, onRelocate } from "../transport/jumps/relocate.ts";
import { crossingRuleOf } from "./crossing.ts";
import { meetingPlaceOf } from "./cuePlaces.ts";
import { cueUid } from "./cueUid.ts";
import { isAllowed } from "./fireCue.ts";
import { stopAllSounds, stopSounds } from "./sounds.ts";

/** What the stop cues end that the playhead would meet from one place to the other: uids, or "" for everything. */
function stoppedBetween(from: number, to: number): string[] {
  const unitsTo = (x: number) => unitsBetween(from, x);
  return cueState.cues.flatMap((entry) => {
    const { ast, element } = entry;
    if (ast.type !== "cueStop" || crossingRuleOf(ast) !== "edge" || !isRendered(element)) return [];
    const place = meetingPlaceOf(entry);
    if (place === null || unitsTo(place) <= 0 || unitsTo(place) + unitsIn(readTdelay(ast)) >= unitsTo(to))
      return [];
    return isAllowed(ast) ? cueUid(ast, null) : [];
  });
}

/** World units that the playhead goes on in so many seconds. */
const unitsIn = (seconds: number) =>
  (seconds * 1000 * Math.abs(transport.speedMultiplier) * referenceWidth()) / (transport.duration || 1);

/** Whether a stop cue has ended the sound for those who have played on from where it begins. */
export function isStoppedOnTheWay(entry: CueEntry): boolean {
  const begins = meetingPlaceOf(entry);
  if (begins === null) return false;
  const stopped = stoppedBetween(begins, transport.playheadX);
  return stopped.includes("") || stopped.includes(cueUid(entry.ast, entry.element));
}

// What a jump skips has not happened. But where this page had only lost its place, the others have played on the way.
onRelocate(({ from, x, cause }) => {
  if (!isCorrection(cause)) return;
  for (const uid of stoppedBetween(from, x)) {
    if (uid) stopSounds(uid);
    else stopAllSounds();
  }
});
