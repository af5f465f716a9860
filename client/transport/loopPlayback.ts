import { readPreference } from "../../common/preferences/preferences.ts";
import { watchFrame } from "../core/frame.ts";
import { referenceWidth } from "../state/geometry.ts";
import { project } from "../state/project.ts";
import { isPlayedDownwards } from "../state/scoreDirection.ts";
import { transport } from "../state/transport.ts";
import { asMet } from "./jumps/eventIdentity.ts";
import { jumpTo } from "./playback.ts";

/** Begins the score again at its end, if the project wishes that. Every page does so by itself, as with a cue's jump. */
function beginAgain(): void {
  const { isPlaying, isSeeking, playheadX } = transport;
  const width = project._projectLoaded && referenceWidth();
  if (!readPreference(project.velmoraPrefs, "loopPlayback") || !isPlaying || isSeeking || !width) return;
  const [start, end] = isPlayedDownwards() ? [width, 0] : [0, width];
  if (playheadX === end) asMet("end", () => jumpTo(start, "cue"));
}

// What is drawn at the very end has fired by then.
watchFrame("styles", beginAgain);
