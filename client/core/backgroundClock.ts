import { cancelPendingFrame, frameIsOwedFor, isFrameRunning, requestFrame, runFrame } from "./frame.ts";
import { makeListeners } from "./listeners.ts";
import { publish } from "./pageGlobals.ts";

/**
 * A hidden page gets no animation frames and its timers slow down to a second, but a worker's timer does not.
 * While the page is hidden, a worker ticks in place of the screen. It does so, too, where a window is covered and the
 * browser says seconds later that the page is hidden, as Firefox on Wayland.
 */
const TICK_MS = 16;
/** A frame that is late by two looks will not come for a while. */
const LOOK_MS = 100;
const WORKER_SCRIPT = `setInterval(() => postMessage(0), ${TICK_MS})`;

const ticks = makeListeners<[now: number]>("[bgClock] tick failed:");
let stopTicking: (() => void) | null = null;

/** Calls the subscriber on each tick while the page gets no frames; the answer ends that. */
export const onBackgroundTick = ticks.add;

export function isBackgroundClockActive(): boolean {
  return stopTicking !== null && isWithoutFrames();
}

const isWithoutFrames = () => document.hidden || frameIsOwedFor() > LOOK_MS;

export function initBackgroundClock(): void {
  onBackgroundTick((now) => {
    if (!isFrameRunning()) void runFrame(now);
  });
  document.addEventListener("visibilitychange", followVisibility);
  followVisibility();
  let wasOwed = false;
  setInterval(() => {
    // After a standstill of the whole page, the frame comes right behind this.
    const isOwed = isWithoutFrames();
    if (isOwed === wasOwed) tickIf(isOwed);
    wasOwed = isOwed;
  }, LOOK_MS);
}

function followVisibility(): void {
  if (document.hidden) cancelPendingFrame();
  tickIf(document.hidden);
  requestFrame();
}

function tickIf(isNeeded: boolean): void {
  if (isNeeded) stopTicking ??= startTicking();
  else {
    stopTicking?.();
    stopTicking = null;
  }
}

/** Starts the worker. Answers how to end it. */
function startTicking(): () => void {
  try {
    const stopWorker = startWorker();
    console.log("[bgClock] page hidden — worker clock driving the loops");
    return () => {
      stopWorker();
      console.log("[bgClock] page visible — rAF resumes");
    };
  } catch (error) {
    console.warn("[bgClock] no Worker available; hidden page will throttle:", error);
    const timer = setInterval(tick, TICK_MS);
    return () => clearInterval(timer);
  }
}

function startWorker(): () => void {
  const address = URL.createObjectURL(new Blob([WORKER_SCRIPT], { type: "text/javascript" }));
  const worker = new Worker(address);
  URL.revokeObjectURL(address);
  worker.onmessage = tick;
  return () => worker.terminate();
}

function tick(): void {
  // A tick may still be under way when the page has come back.
  if (isWithoutFrames()) ticks.tell(performance.now());
}

publish({ velmoraBackgroundClock: { onBackgroundTick, isActive: isBackgroundClockActive } });
