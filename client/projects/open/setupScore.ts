import { extractSpeedCues } from "../../cues/speedCue.ts";
import { geometry, onRescaled } from "../../state/geometry.ts";
import { readRehearsalMarks } from "../../transport/readRehearsalMarks.ts";
import { resetSpeedWatcher, setSpeedCueMap } from "../../transport/speedMarkers.ts";

/** Reads what a mounted score says of itself as a whole: its marks and its speeds. */
export function setupScore(drawing: Element): void {
  readRehearsalMarks(drawing);
  setSpeedCueMap(extractSpeedCues(drawing));
  resetSpeedWatcher();
}

onRescaled(() => {
  const drawing = geometry.scoreContainer?.querySelector("svg");
  if (drawing) setupScore(drawing);
});
