import { awakeSince } from "../core/restlessThread.ts";
import { isConnected } from "../core/room.ts";

/**
 * A page that has stood still then receives all messages of that time at once, the oldest first. Its score waits until it
 * has come to those of the present. If it was only busy, it then plays what it has missed, late but in order; so does who
 * has slept alone, from where it fell asleep.
 */

/** A shorter standstill, in ms, is none to wonder about. A hidden page that is slowed down has a frame a second. */
const SHORT_MS = 1250;
/** The room speaks four times a second: one that stays silent for this long is not waited for. */
const LONGEST_WAIT_MS = 2000;
/** What was said this long before belongs to the sleep. */
const PRESENT_MS = 500;

let wokeAt = Number.NEGATIVE_INFINITY;

export const isStandstill = (ms: number): boolean => ms > SHORT_MS;

/** The frame of this moment ends a standstill of so many ms. Answers whether that was a sleep. */
export async function wake(ms: number, now: number): Promise<boolean> {
  wokeAt = now;
  const hasSlept = await hasSleptThrough(now - ms);
  // What the room has said meanwhile, it said before it could hear where this page has woken.
  if (hasSlept) wokeAt = now;
  return hasSlept;
}

/** Whether the device has slept since an instant of the page's clock: what was due then has sounded elsewhere long ago. */
export async function hasSleptThrough(instant: number): Promise<boolean> {
  return (await awakeSince()) > instant;
}

export function isWaking(now: number): boolean {
  return now - wokeAt < LONGEST_WAIT_MS && isConnected();
}

/** The room has said where it was at this moment, in ms of the page's clock. Once that is after the sleep, nobody waits. */
export function hearWordOf(moment: number): void {
  if (moment > wokeAt - PRESENT_MS) wokeAt = Number.NEGATIVE_INFINITY;
}
