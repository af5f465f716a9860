import { serverClock } from "../../core/serverClock.ts";

/** Ms of the clock that the whole room shares. While the line is down it goes on by this page's own. */
export const roomNow = (): number => roomTimeOf(performance.now());

/** An instant of this page's own clock on the room's. */
export const roomTimeOf = (own: number): number => own + (serverClock.lastOffset() ?? 0);

/** An instant of the room's clock on this page's own. */
export const ownTimeOf = (instant: number): number => instant - (serverClock.lastOffset() ?? 0);

/** An instant that others name, on the room's clock. Before this page knows that clock, it counts as now. */
export const hereAt = (instant: number): number => (serverClock.lastOffset() === null ? roomNow() : instant);

/** Called when the clock counts from elsewhere, by how much, for code that keeps instants of it. */
export const onRoomClockMoved = serverClock.onMoved;
