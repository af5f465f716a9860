import { cancelPendingFrame, isFrameRunning, requestFrame, runFrame } from "./frame.ts";
import { publish } from "./pageGlobals.ts";

/**
 * A hidden page gets no animation frames and its timers slow down to a second, but a worker's timer does not.
 * While the page is hidden, a worker ticks every 16 ms in place of the screen.
 */
const WORKER_SCRIPT = `
  let timer = null;
  onmessage = ({ data }) => {
    if (data === "start" && timer === null) timer = setInterval(() => postMessage(0), 16);
    if (data === "stop") { clearInterval(timer); timer = null; }
  };`;

const subscribers = new Set<(now: number) => void>();
let worker: Worker | null = null;

/** Calls the subscriber on each tick while the page is hidden; the answer ends that. */
export function onBackgroundTick(subscriber: (now: number) => void): () => boolean {
  subscribers.add(subscriber);
  return () => subscribers.delete(subscriber);
}

export function isBackgroundClockActive(): boolean {
  return worker !== null && document.hidden;
}

/** Installs the clock; `updateAnimations` moves the tweening engine, whose own loop stalls too. */
export function initBackgroundClock(updateAnimations: () => void): void {
  onBackgroundTick((now) => {
    if (!isFrameRunning()) void runFrame(now);
  });
  onBackgroundTick(updateAnimations);
  document.addEventListener("visibilitychange", followVisibility);
  followVisibility();
}

function followVisibility(): void {
  if (document.hidden) {
    cancelPendingFrame();
    startWorker();
  } else {
    stopWorker();
    requestFrame();
  }
}

function startWorker(): void {
  if (worker) return;
  try {
    const address = URL.createObjectURL(new Blob([WORKER_SCRIPT], { type: "text/javascript" }));
    worker = new Worker(address);
    URL.revokeObjectURL(address);
  } catch (error) {
    console.warn("[bgClock] no Worker available; hidden page will throttle:", error);
    return;
  }
  worker.onmessage = tick;
  worker.postMessage("start");
  console.log("[bgClock] page hidden — worker clock driving the loops");
}

function stopWorker(): void {
  if (!worker) return;
  worker.postMessage("stop");
  worker.terminate();
  worker = null;
  console.log("[bgClock] page visible — rAF resumes");
}

function tick(): void {
  // A tick may still be under way when the page has come back.
  if (!document.hidden) return;
  const now = performance.now();
  for (const subscriber of subscribers) {
    try {
      subscriber(now);
    } catch (error) {
      console.warn("[bgClock] tick failed:", error);
    }
  }
}

publish({ velmoraBackgroundClock: { onBackgroundTick, isActive: isBackgroundClockActive } });
