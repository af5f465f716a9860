import { isConnected } from "../core/room.ts";

/**
 * A device that slept, or was too busy to draw, then receives all messages of that time at once, the oldest first. Its
 * score stands still until it has come to those of the present.
 */

/** A longer step between two frames, in seconds, was a sleep. A hidden page that is slowed down has one a second. */
const LONGEST_STEP = 1.25;
/** The room speaks four times a second: one that stays silent for this long is not waited for. */
const LONGEST_WAIT_MS = 2000;
/** What was said this long before belongs to the sleep. */
const PRESENT_MS = 500;

let wokeAt = Number.NEGATIVE_INFINITY;
let lastFrame = Number.NEGATIVE_INFINITY;
let lastSleep = { from: Number.POSITIVE_INFINITY, to: Number.POSITIVE_INFINITY };

/** Whether this frame ends a sleep, by its length in seconds. */
export function endsSleep(dt: number, now: number): boolean {
  lastFrame = now;
  if (dt <= LONGEST_STEP) return false;
  lastSleep = { from: now - dt * 1000, to: now };
  wokeAt = now;
  return true;
}

/**
 * What was due at this instant of the page's clock has sounded elsewhere long ago. A page that is only busy comes late
 * to it, too, but has drawn frames meanwhile.
 */
export function hasSleptThrough(instant: number): boolean {
  const isLongAgo = (past: number) => performance.now() - past > LONGEST_STEP * 1000;
  const wasAsleep = instant > lastSleep.from && instant < lastSleep.to;
  return isLongAgo(instant) && (wasAsleep || isLongAgo(lastFrame));
}

export function isWaking(now: number): boolean {
  return now - wokeAt < LONGEST_WAIT_MS && isConnected();
}

/** The room has said where it was at this moment, in ms of the page's clock. */
export function hearWordOf(moment: number): void {
  if (moment > wokeAt - PRESENT_MS) wokeAt = Number.NEGATIVE_INFINITY;
}
