import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { extractSpeedCues } from "../../cues/speedCue.ts";
import { onMoved } from "../../score/movedElements.ts";
import { onRescaled, scoreDrawing } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";
import { readRehearsalMarks } from "../../transport/jumps/readRehearsalMarks.ts";
import { resetSpeedWatcher, setSpeedCueMap } from "../../transport/speed/speedMarkers.ts";

/** A hand that drags a mark has put it down for so long. */
const REST_MS = 100;

let resting: Timer | undefined;

/** Reads what a mounted score says of itself as a whole: its marks and its speeds. */
export function setupScore(drawing: Element): void {
  readScore(drawing);
  resetSpeedWatcher();
}

function readScore(drawing: Element): void {
  readRehearsalMarks(drawing);
  setSpeedCueMap(extractSpeedCues(drawing));
}

function readAgain(read: (drawing: Element) => void): void {
  const drawing = scoreDrawing();
  if (drawing) read(drawing);
}

onProject("drawn", () => readAgain(setupScore));
onRescaled(() => readAgain(setupScore));
onMoved(() => {
  callOff(resting);
  resting = runAfter(REST_MS, () => readAgain(readScore));
});
