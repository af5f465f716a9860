/** Drift that nobody can hear. */
const UNHEARD_MS = 2;
/** Share of a large drift that is made good in a second. */
const SHARE_PER_SECOND = 0.5;
/** A page may always play so much faster or slower than the room: that is not seen, and a small drift is soon gone. */
const SHARE_OF_SPEED = 0.1;

/** A page this late has stalled for a moment, however short its score is: it plays what it has missed. */
const STALL_MS = 1000;

/** Whether a page is not a little late but somewhere else, by a share of its score. */
export function isElsewhere(driftMs: number, share: number, duration: number): boolean {
  return Math.abs(driftMs) > Math.max(share * duration, STALL_MS);
}

/**
 * How far a page moves toward the room in one frame, beside the `stepMs` that it plays by itself. All in ms of score time but
 * for `dt`, the frame's length in seconds.
 */
export function makeUpForDrift(driftMs: number, stepMs: number, dt: number): number {
  const distance = Math.abs(driftMs);
  if (distance <= UNHEARD_MS) return 0;
  const part = Math.max(distance * SHARE_PER_SECOND * dt, Math.abs(stepMs) * SHARE_OF_SPEED);
  return Math.sign(driftMs) * Math.min(distance, part);
}
