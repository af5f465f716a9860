import { resetStopwatch } from "../cues/timers/stopwatch.ts";
import { isScoreView } from "../state/view.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "../transport/jumps/transportNav.ts";
import { forward, rewind, rewindToStart, togglePlay } from "../transport/playback.ts";
import { adjustSpeed, setSpeed } from "../transport/speed/speedControls.ts";
import { showPagePart } from "../ui/pageParts.ts";
import { tellOfSilentStart } from "./silentStart.ts";

const BUTTONS: Readonly<Record<string, () => void>> = {
  "toggle-button": togglePlay,
  "rewind-to-zero-button"() {
    rewindToStart();
    resetStopwatch();
    tellOfSilentStart();
  },
  "rewind-button": rewind,
  "forward-button": forward,
  "fast-rewind-button": jumpToPreviousRehearsalMark,
  "fast-forward-button": jumpToNextRehearsalMark,
  decreaseSpeed: () => adjustSpeed(-0.1),
  increaseSpeed: () => adjustSpeed(0.1),
  resetSpeed: () => setSpeed(1),
};

export function wireTransportButtons(): void {
  for (const [id, press] of Object.entries(BUTTONS)) {
    document.getElementById(id)?.addEventListener("click", press);
  }
  // Marks are read from the score.
  if (isScoreView()) showPagePart("marks");
  showPagePart("speed");
}
