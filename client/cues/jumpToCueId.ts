import { publish } from "../core/pageGlobals.ts";
import { worldLeftX } from "../score/worldCoords.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { jumpTo } from "../transport/playback.ts";

/** The first cue with that text, or whose text begins with it and a hyphen. */
export function findCue(id: string): CueEntry | undefined {
  return cueState.cues.find((entry) => entry.id === id || entry.id.startsWith(`${id}-`));
}

/** Takes the room to a cue, or else to the element with that id. */
export function jumpToCueId(id: string): void {
  const element = findCue(id)?.element ?? document.getElementById(id);
  if (element) jumpTo(worldLeftX(element), "mark");
  else console.warn("[jumpToCueId] Cue not found:", id);
}

publish({ jumpToCueId });
