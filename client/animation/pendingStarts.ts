import { publish } from "../core/pageGlobals.ts";
import { callOff, runAfter, type Timer } from "../core/runAfter.ts";

/** What a delayed start reads of an animation's configuration, at the moment when it is due. */
export interface StartConfig {
  /** Seconds between the cue and its start. */
  readonly start?: unknown;
  /** The animation is armed, and waits for a performer to let it go. */
  readonly _armed?: boolean;
  readonly _startBlocked?: boolean;
  /** Fades the element to the look in which it waits. */
  readonly _applyPrestateOnStart?: () => void;
}

export interface PendingCueStart {
  readonly timeoutId: Timer;
  readonly cfg: StartConfig;
  readonly el: Element;
  readonly startFn: () => void;
  /** Milliseconds of the page's monotonic clock. */
  readonly createdAt: number;
}

const pendingCueStarts = new Map<string, PendingCueStart>();

/**
 * Starts an animation when its cue's `start:` is over, or at once. Each uid has one start that waits, and a new
 * one replaces it. Neither the transport's speed nor a pause changes the wait.
 */
export function scheduleCueStart(cfg: StartConfig, el: Element, startFn: () => void, uid: string): void {
  cancelPendingStartByUid(uid);
  const seconds = Number(cfg.start ?? 0);
  if (!(seconds > 0)) {
    begin(cfg, startFn);
    return;
  }
  const timeoutId = runAfter(seconds * 1000, () => {
    pendingCueStarts.delete(uid);
    try {
      begin(cfg, startFn);
    } catch (error) {
      console.error(`[cue] the delayed start of "${uid}" failed:`, error);
    }
  });
  pendingCueStarts.set(uid, { timeoutId, cfg, el, startFn, createdAt: performance.now() });
}

export function cancelPendingStartByUid(uid: string): void {
  callOff(pendingCueStarts.get(uid)?.timeoutId);
  pendingCueStarts.delete(uid);
}

export function cancelAllPendingStarts(): void {
  for (const uid of [...pendingCueStarts.keys()]) cancelPendingStartByUid(uid);
}

function begin(cfg: StartConfig, startFn: () => void): void {
  if (cfg._armed && cfg._startBlocked) cfg._applyPrestateOnStart?.();
  else startFn();
}

publish({ pendingCueStarts });
