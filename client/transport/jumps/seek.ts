import { restartFrameTime } from "../../core/frame.ts";
import { drawingScope } from "../../state/project.ts";
import { ownTransport as transport } from "../../state/transport.ts";

/** A performer's hold on the playhead. While it lasts, this page's frames stand still and fire nothing; the room goes on. */

/** What the playhead is held by. Several may overlap, such as a wheel that still turns under a drag. */
export type Hold = "score" | "wheel" | "key" | "seek bar" | "overview" | "connections";

/** Another hold within this time belongs to the same seek. */
const SETTLE_MS = 300;

const holds = new Set<Hold>();
let settling: ReturnType<typeof setTimeout> | undefined;
/** The room is still to be told where the playhead was brought. */
let hasToTell = false;

/** Takes hold of the playhead; a seek that was about to end goes on. */
export function holdPlayhead(by: Hold): void {
  clearTimeout(settling);
  holds.add(by);
  transport.isSeeking = true;
  // The next score has a playhead of its own.
  drawingScope()?.add(release);
}

/** Lets go of the playhead; unless taken again, the page plays on from here soon. Answers whether nothing else holds it. */
export function letGo(by: Hold, atEnd?: () => void): boolean {
  if (!holds.delete(by) || holds.size > 0) return false;
  clearTimeout(settling);
  hasToTell = atEnd !== undefined;
  settling = setTimeout(() => {
    atEnd?.();
    playOn();
  }, SETTLE_MS);
  return true;
}

/** Ends a seek at once, where nothing is left to be said: somebody else takes the room elsewhere. */
export function settleNow(): void {
  if (transport.isSeeking && holds.size === 0 && !hasToTell) playOn();
}

/** A key that is held down repeats its step; the page plays on when it has come to rest. */
export function seekByKey(step: () => void): void {
  holdPlayhead("key");
  step();
  letGo("key");
}

/** The hold was taken away: the page goes back to where it had last taken the room. */
export function dropPlayhead(by: Hold): void {
  if (!holds.delete(by) || holds.size > 0) return;
  playOn();
}

function release(): void {
  clearTimeout(settling);
  holds.clear();
  transport.isSeeking = false;
}

/**
 * Ends the seek. The next frame has no length: it only notes where the cues lie from here. The one after it catches up with
 * the room, which may have played on meanwhile.
 */
function playOn(): void {
  release();
  restartFrameTime();
}
