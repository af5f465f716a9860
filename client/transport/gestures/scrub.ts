import { watchFrame } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { transport } from "../../state/transport.ts";
import { relocate } from "../jumps/relocate.ts";
import { type Hold, holdPlayhead, letGo } from "../jumps/seek.ts";
import { announceJump } from "../playback.ts";

/** The room follows a moving hand, but is not flooded by it. */
const TELL_EVERY_MS = 100;

let toldAt = Number.NEGATIVE_INFINITY;
let hasNews = false;

/** Puts the playhead where the hand that holds it has moved it. */
export function scrubTo(x: number): void {
  if (!transport.isSeeking) return;
  relocate({ x, cause: "scrub" });
  hasNews = true;
  tellOnTheWay();
}

/** The hand has brought the playhead to its place, and the room goes there. */
export function endScrub(by: Hold): void {
  if (!letGo(by)) return;
  hasNews = false;
  announceJump({ source: "touch-drag-end" });
}

function tellOnTheWay(): void {
  // A hand that was taken away has nothing more to say.
  hasNews &&= transport.isSeeking;
  const now = performance.now();
  if (!hasNews || now - toldAt <= TELL_EVERY_MS) return;
  toldAt = now;
  hasNews = false;
  announceJump({ source: "touch-drag" });
}

// A hand that rests has still something to tell: where it has come to since the last word.
watchFrame("hand", tellOnTheWay);
publish({
  velmoraSeek: {
    begin: () => holdPlayhead("overview"),
    move: (x: unknown) => scrubTo(Number(x) || 0),
    end: () => endScrub("overview"),
  },
});
