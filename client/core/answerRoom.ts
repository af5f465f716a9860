import { watchFrame } from "./frame.ts";
import { onMessage, send } from "./room.ts";

/**
 * Answers the "sync" messages, which come four times a second. A browser keeps the line of a frozen page open, so only
 * these answers show the room that the page itself is awake, and can do something for all. They leave at the end of a
 * frame, when its cues have fired, and not while a hand holds the frames.
 */
let unanswered: number | undefined;
/** How far the server's clock is ahead of this page's, in ms, by the message that has come the quickest. */
let ahead: number | undefined;
let skippedAt: number | undefined;
/** Two clocks drift apart by less than this from one message to the next, in ms. */
const CLOCK_SLIP = 0.05;

/** Now, in ms of the server's clock, to within the time that a quick message takes. */
export function roomInstant(): number | undefined {
  return ahead === undefined ? undefined : performance.now() + ahead;
}

/** What lies further ahead, in ms, was told by the clock of another server. */
const AHEAD = 1000;

/** Of two hands on one thing, the later one counts on all screens. Both instants are ms of the server's clock. */
export function isOlder(said: number | null | undefined, known: number | undefined): boolean {
  const now = roomInstant();
  return typeof said === "number" && known !== undefined && said < known && known < (now ?? 0) + AHEAD;
}

/**
 * To be called when this page plays on without firing the cues on its way, as after a sleep. The room then lets another
 * page be heard with them.
 */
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
