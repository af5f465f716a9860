import { makeListeners } from "../../core/listeners.ts";
import { serverClock } from "./serverClock.ts";

/** A clock that moves by more belongs to another server, started since. */
const OTHER_CLOCK_MS = 1000;

const moves = makeListeners<[ms: number]>("[clock] An instant was not moved:");
/** What the room's clock is ahead of this page's, as last known. */
let offset = 0;
let isKnown = false;

/** Ms of the clock that the whole room shares. While the line is down it goes on by this page's own. */
export function roomNow(): number {
  const now = performance.now();
  const shared = serverClock.serverNow(now);
  if (shared !== null) {
    const moved = shared - now - offset;
    offset += moved;
    isKnown = true;
    if (Math.abs(moved) > OTHER_CLOCK_MS) moves.tell(moved);
  }
  return now + offset;
}

/** The instant on this page's own clock, in its ms. */
export function ownTimeOf(instant: number): number {
  roomNow();
  return instant - offset;
}

/** The same moment on this page's reckoning: one that others name means nothing before the first answer. */
export function hereAt(instant: number): number {
  const now = roomNow();
  return isKnown ? instant : now;
}

/** Called when the clock counts from elsewhere, by how much, for whoever keeps instants of it. */
export const onRoomClockMoved = moves.add;
