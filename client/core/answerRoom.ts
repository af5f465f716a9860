import { watchFrame } from "./frame.ts";
import { onMessage, send } from "./room.ts";

/**
 * A browser goes on answering for a page that is frozen, and the room must know whether the page itself is awake: what
 * one page does for all then passes on. So each of the room's words is answered, at the end of a frame, when its cues
 * have fired. A page whose frames are held by a hand is silent, too.
 */
let unanswered: number | undefined;
/** What the server's clock is ahead of this page's, by the word that has come the quickest. */
let ahead: number | undefined;
let skippedAt: number | undefined;
/** Clocks go apart by less, in ms from one word to the next. */
const CLOCK_SLIP = 0.05;

/** Now, in ms of the server's clock, to within the time that a message takes. A busy page hears many words late. */
export function roomInstant(): number | undefined {
  return ahead === undefined ? undefined : performance.now() + ahead;
}

/** To be called when this page goes on without meeting what lies on its way: others have met it, and are heard. */
export function noteSkip(): void {
  skippedAt = roomInstant();
}

function answer(): void {
  if (unanswered === undefined) return;
  send("sync_seen", { at: unanswered, skippedAt });
  unanswered = undefined;
}

onMessage("sync", ({ at, isInitialSync }) => {
  unanswered = at;
  const before = isInitialSync ? undefined : ahead;
  if (isInitialSync) skippedAt = undefined;
  if (at === undefined) ahead = undefined;
  else ahead = Math.max(at - performance.now(), (before ?? Number.NEGATIVE_INFINITY) - CLOCK_SLIP);
});
watchFrame("styles", answer);
