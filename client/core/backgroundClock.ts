import { cancelPendingFrame, isFrameRunning, requestFrame, runFrame } from "./frame.ts";
import { makeListeners } from "./listeners.ts";
import { publish } from "./pageGlobals.ts";

/**
 * A hidden page gets no animation frames and its timers slow down to a second, but a worker's timer does not.
 * While the page is hidden, a worker ticks in place of the screen.
 */
const TICK_MS = 16;
const WORKER_SCRIPT = `setInterval(() => postMessage(0), ${TICK_MS})`;

const ticks = makeListeners<[now: number]>("[bgClock] tick failed:");
let stopTicking: (() => void) | null = null;

/** Calls the subscriber on each tick while the page is hidden; the answer ends that. */
export const onBackgroundTick = ticks.add;

export function isBackgroundClockActive(): boolean {
  return stopTicking !== null && document.hidden;
}

export function initBackgroundClock(): void {
  onBackgroundTick((now) => {
    if (!isFrameRunning()) void runFrame(now);
  });
  document.addEventListener("visibilitychange", followVisibility);
  followVisibility();
}

function followVisibility(): void {
  if (document.hidden) {
    cancelPendingFrame();
    stopTicking ??= startTicking();
  } else {
    stopTicking?.();
    stopTicking = null;
    requestFrame();
  }
}

/** Answers how to end it. */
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
  if (document.hidden) ticks.tell(performance.now());
}

publish({ velmoraBackgroundClock: { onBackgroundTick, isActive: isBackgroundClockActive } });
