import { watchLayout } from "../../core/frame.ts";
import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { extractSpeedCues, SPEEDS } from "../../cues/speedCue.ts";
import { isRendered } from "../../score/isRendered.ts";
import { onMoved } from "../../score/movedElements.ts";
import { MARKS } from "../../score/movesAll.ts";
import { onRescaled, scoreDrawing } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";
import { readRehearsalMarks } from "../../transport/jumps/readRehearsalMarks.ts";
import { resetSpeedWatcher, setSpeedCueMap } from "../../transport/speed/speedMarkers.ts";

/** A hand that drags a mark has put it down for so long. */
const REST_MS = 100;

/** A script may show or hide marks without a word: so often, in ms, somebody looks. */
const LOOK_MS = 2000;

let resting: Timer | undefined;
/** All that says something of the score, hidden layers included, and which of it was shown when that was read. */
let sources: readonly Element[] = [];
let shown = "";
let lookedAt = 0;

/** Reads what a mounted score says of itself as a whole: its marks and its speeds. */
export function setupScore(drawing: Element): void {
  readScore(drawing);
  resetSpeedWatcher();
}

function readScore(drawing: Element): void {
  sources = [...drawing.querySelectorAll(`${MARKS}, ${SPEEDS}`)];
  shown = whichAreShown();
  readRehearsalMarks(drawing);
  setSpeedCueMap(extractSpeedCues(drawing));
}

function whichAreShown(): string {
  return sources.map((source) => Number(isRendered(source))).join("");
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
watchLayout(({ now }) => {
  if (now - lookedAt < LOOK_MS) return undefined;
  lookedAt = now;
  return whichAreShown() === shown ? undefined : () => readAgain(readScore);
});
