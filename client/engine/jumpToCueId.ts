import { publish } from "../core/pageGlobals.ts";
import { isRendered } from "../score/isRendered.ts";
import { isOnScore, playedSpanOf } from "../score/worldCoords.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { pinShiftOf } from "../transport/pins/cuePin.ts";
import { jumpTo } from "../transport/playback.ts";
import { meetingPlaceOf } from "./cuePlaces.ts";

/** The first cue in sight with that text, or whose text begins with it and a hyphen. */
export function findCue(id: string): CueEntry | undefined {
  const isCalledSo = (entry: CueEntry) => entry.id === id || entry.id.startsWith(`${id}-`);
  return cueState.cues.find((entry) => isCalledSo(entry) && isRendered(entry.element));
}

/** Takes the room to where the playhead meets a cue, or else the element with that id. */
export function jumpToCueId(id: string): void {
  const entry = findCue(id);
  const x = entry ? meetingPlaceOf(entry) : placeOfElement(id);
  if (x !== null) jumpTo(x, "mark");
  else console.warn("[jumpToCueId] Cue not found:", id);
}

function placeOfElement(id: string): number | null {
  const element = document.getElementById(id);
  const span = element && isOnScore(element) ? playedSpanOf(element) : null;
  return element && span && span.from - pinShiftOf(element);
}

publish({ jumpToCueId });
