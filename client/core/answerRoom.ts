import { watchFrame } from "./frame.ts";
import { onMessage, send } from "./room.ts";
import { serverClock } from "./serverClock.ts";

/**
 * Answers the "sync" messages, which come four times a second. A browser keeps the line of a frozen page open, so only
 * these answers show the room that the page itself is awake, and can do something for all. They leave at the end of a
 * frame, when its cues have fired, and not while a hand holds the frames.
 */
let unanswered: number | undefined;
let skippedAt: number | undefined;

/** To be called when this page plays on without firing the cues on its way: the room then lets another one be heard. */
export function noteSkip(): void {
  skippedAt = serverClock.roughlyNow();
}

function answer(): void {
  if (unanswered === undefined) return;
  send("sync_seen", { at: unanswered, skippedAt });
  unanswered = undefined;
}

onMessage("sync", ({ at, isInitialSync }) => {
  unanswered = at;
  if (isInitialSync) skippedAt = undefined;
});
watchFrame("styles", answer);
