import { type HandleName, handleKey, isShared, onHandPlace } from "../control/roomPlaces.ts";
import { makeListeners } from "../core/listeners.ts";
import { onMessage, send } from "../core/room.ts";
import { onProject } from "../state/followedProject.ts";
import { onRoomClockMoved, roomNow } from "../transport/room/roomNow.ts";

/** A handle belongs to the hand that holds it, on whichever device: presets pass it by, and no other hand takes it. */

/** A finger that rests says so often that it is still there, and one that falls silent for so long has gone. */
const REPEAT_MS = 1000;
const LAPSES_MS = 3000;

/** By how many fingers of this page: one may move what another one turns. */
const heldHere = new Map<string, number>();
/** Until when the last word of another page holds, by this page's clock. */
const heldElsewhere = new Map<string, number>();
/** When a hand last had it, by the room's clock. */
const lastHeld = new Map<string, number>();

/** A word by the clock of a server that has gone may lie in the future of the one that runs now. */
function noteHand(key: string, at?: number | null): void {
  lastHeld.set(key, Math.min(at ?? roomNow(), roomNow()));
}

const touches = makeListeners<[HandleName]>("[hands] A touch was not followed:");

/** Called with each handle that a hand takes on this page. */
export const onTouched = touches.add;

/** Answers how to let it go; null while somebody else has it. */
export function takeInHand(handle: HandleName): (() => void) | null {
  const key = handleKey(handle);
  if (isHeldElsewhere(key)) return null;
  const say = (isHeld: boolean) => isShared() && send("hold_sync", { ...handle, isHeld, at: roomNow() });
  heldHere.set(key, (heldHere.get(key) ?? 0) + 1);
  say(true);
  touches.tell(handle);
  const reminder = setInterval(() => say(true), REPEAT_MS);
  return () => {
    clearInterval(reminder);
    const others = (heldHere.get(key) ?? 1) - 1;
    if (others > 0) {
      heldHere.set(key, others);
      return;
    }
    heldHere.delete(key);
    noteHand(key);
    say(false);
  };
}

/** When a hand last had it, by the room's clock; infinity while one has it. */
export function lastInHand(handle: HandleName): number {
  const key = handleKey(handle);
  if (heldHere.has(key) || isHeldElsewhere(key)) return Number.POSITIVE_INFINITY;
  return lastHeld.get(key) ?? Number.NEGATIVE_INFINITY;
}

const isHeldElsewhere = (key: string) => (heldElsewhere.get(key) ?? 0) > performance.now();

onMessage("hold_sync", ({ isHeld, at, ...handle }) => {
  if (!isShared()) return;
  const key = handleKey(handle);
  noteHand(key, at);
  if (isHeld) heldElsewhere.set(key, performance.now() + LAPSES_MS);
  else heldElsewhere.delete(key);
});
onHandPlace((place) => noteHand(handleKey(place), place.at));
onRoomClockMoved((ms) => {
  for (const [key, at] of lastHeld) lastHeld.set(key, at + ms);
});
onProject("another", () => {
  heldElsewhere.clear();
  lastHeld.clear();
});
