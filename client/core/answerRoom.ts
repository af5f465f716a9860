import { watchFrame } from "./frame.ts";
import { onMessage, send } from "./room.ts";

/**
 * A browser goes on answering for a page that is frozen, and the room must know whether the page itself is awake: what
 * one page does for all then passes on. So each of the room's words is answered, at the end of a frame, when its cues
 * have fired. A page whose frames are held by a hand is silent, too.
 */
let word: { readonly at: number; readonly heardAt: number } | null = null;
let isAnswered = true;

/** Now, in ms of the server's clock, to within the time that a message takes. */
export function roomInstant(): number | undefined {
  return word ? word.at + performance.now() - word.heardAt : undefined;
}

function answer(): void {
  if (!word || isAnswered) return;
  isAnswered = true;
  send("sync_seen", { at: word.at });
}

onMessage("sync", ({ at }) => {
  word = at === undefined ? null : { at, heardAt: performance.now() };
  isAnswered = false;
});
watchFrame("styles", answer);
