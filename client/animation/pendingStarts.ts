import { later } from "../core/happening.ts";
import { publish } from "../core/pageGlobals.ts";
import { callOff, runAfter, type Timer } from "../core/runAfter.ts";
import type { Scope } from "../core/scope.ts";

export interface PendingCueStart {
  readonly timeoutId: Timer;
  readonly startFn: () => void;
  /** Milliseconds of the page's monotonic clock. */
  readonly createdAt: number;
}

const pendingCueStarts = new Map<string, PendingCueStart>();
/** By uid, starts that no other replaces. */
const furtherStarts = new Map<string, Set<Timer>>();

/**
 * Starts an animation after so many seconds, or at once. Each uid has one start that waits, and a new one replaces
 * it. Neither the transport's speed nor a pause changes the wait; the end of the scope ends it.
 */
export function scheduleCueStart(seconds: number, startFn: () => void, uid: string, { signal }: Scope): void {
  cancelPendingStartByUid(uid);
  if (!(seconds > 0)) {
    startFn();
    return;
  }
  const start = later(startFn, seconds);
  const timeoutId = runAfter(seconds * 1000, () => {
    pendingCueStarts.delete(uid);
    if (signal.aborted) return;
    try {
      start();
    } catch (error) {
      console.error(`[cue] the delayed start of "${uid}" failed:`, error);
    }
  });
  pendingCueStarts.set(uid, { timeoutId, startFn, createdAt: performance.now() });
}

/** Starts an animation after so many seconds, beside all starts of the same uid that wait already. */
export function scheduleFurtherStart(
  seconds: number,
  startFn: () => void,
  uid: string,
  { signal }: Scope,
): void {
  if (!(seconds > 0)) {
    startFn();
    return;
  }
  const waiting = furtherStarts.get(uid) ?? new Set();
  const start = later(startFn, seconds);
  const timer = runAfter(seconds * 1000, () => {
    waiting.delete(timer);
    if (!signal.aborted) start();
  });
  furtherStarts.set(uid, waiting.add(timer));
}

export function isStartPending(uid: string): boolean {
  return pendingCueStarts.has(uid) || (furtherStarts.get(uid)?.size ?? 0) > 0;
}

/** Calls off whatever waits to start an animation. */
export function cancelPendingStartByUid(uid: string): void {
  callOff(pendingCueStarts.get(uid)?.timeoutId);
  pendingCueStarts.delete(uid);
  for (const timer of furtherStarts.get(uid) ?? []) callOff(timer);
  furtherStarts.delete(uid);
}

publish({ pendingCueStarts });
