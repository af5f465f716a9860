import { restartFrameTime } from "../core/frame.ts";
import { drawingScope } from "../state/project.ts";
import { transport } from "../state/transport.ts";

/**
 * A performer's hand on the playhead, whatever it holds it by: the score itself, a wheel, the seek bar, a key.
 * While it holds, this page's frames stand still and no cue fires; the room, and whether it plays, goes on.
 */

/** Another grip within this time belongs to the same seek. */
const SETTLE_MS = 300;

let settling: ReturnType<typeof setTimeout> | undefined;

/** Takes hold of the playhead; a seek that was about to end goes on. */
export function holdPlayhead(): void {
  clearTimeout(settling);
  transport.isSeeking = true;
  // The next score has a playhead of its own.
  drawingScope()?.add(release);
}

/** The hand is gone: unless it comes back, the page plays on from here after a moment. */
export function letGo(atEnd?: () => void): void {
  clearTimeout(settling);
  if (!transport.isSeeking) return;
  settling = setTimeout(() => {
    atEnd?.();
    release();
    lookAround();
  }, SETTLE_MS);
}

/** The hand was taken away: the page goes back to where it had last taken the room. */
export function dropPlayhead(): void {
  if (!transport.isSeeking) return;
  release();
  lookAround();
}

function release(): void {
  clearTimeout(settling);
  transport.isSeeking = false;
}

/**
 * The score has stood here for a moment, while a playing room went on. So the first frame only sees which cues
 * lie where, and the second one plays what the room has played meanwhile.
 */
function lookAround(): void {
  restartFrameTime();
}
