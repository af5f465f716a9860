import { ofItself } from "./happening.ts";
import { publish, publishState } from "./pageGlobals.ts";
import { isStill, stayAwake, watchStillness } from "./stillness.ts";

/**
 * The one frame loop. Everything that happens at the pace of the screen joins a slot here, and the slots run
 * in this order, so that a cue is checked against a score that stands where the playhead says. What lies over the
 * score is placed last, by `watchLayout`.
 *
 * On a page that stands still the screen rests, and the slots run at a slower beat. What changes the page wakes it at once;
 * who works from frame to frame without showing anything calls `stayAwake`.
 */
const FRAME_SLOTS = [
  /** What reads boxes and writes nothing: the layout of the last frame still holds. */
  "measure",
  /** What moves the score by hand: it runs on while the frames are held for it. */
  "hand",
  "advance",
  "place",
  "signals",
  "cueCrossing",
  "speedMarkers",
  "annotationTriggers",
  "markerPauses",
  "animations",
  "styles",
] as const;

export type FrameSlot = (typeof FRAME_SLOTS)[number];

export interface FrameTime {
  /** Milliseconds of the page's monotonic clock. */
  readonly now: number;
  /** Seconds since the frame before; 0 in the first frame after a start. */
  readonly dt: number;
}

export type FrameWatcher = (time: FrameTime) => void | Promise<void>;

/** Reads boxes and writes nothing. Answers what is to be written. */
export type LayoutWatcher = (time: FrameTime) => (() => void) | undefined;

/** A frame that begins this long after its own timestamp, in ms, follows a standstill: the time is from before it. */
const STALE_MS = 250;
/** Between two runs of the slots on a page that stands still. The room takes it for asleep after 0.7 seconds. */
const BEAT_MS = 100;

const slots = new Map<FrameSlot, Set<FrameWatcher>>(FRAME_SLOTS.map((slot) => [slot, new Set()]));
const layoutWatchers = new Set<LayoutWatcher>();
let isHeld = (): boolean => false;

let running = false;
let pending = 0;
/** When the pending frame was asked for, in ms of the page's clock. */
let askedAt = 0;
/** Calls the next run of the slots in place of a frame, on a page that stands still. */
let beat: ReturnType<typeof setTimeout> | undefined;
let current: Promise<void> | null = null;
let previous: number | null = null;

/** Adds a watcher to a slot, after those already there; the answer removes it. */
export function watchFrame(slot: FrameSlot, watcher: FrameWatcher): () => void {
  const watchers = slots.get(slot)!;
  watchers.add(watcher);
  return () => watchers.delete(watcher);
}

/**
 * At the end of each frame all these look, and then all write what they have answered: one layout of the page serves
 * everybody. Code that reads a box after other code has written costs a layout of its own.
 */
export function watchLayout(look: LayoutWatcher): () => void {
  layoutWatchers.add(look);
  return () => layoutWatchers.delete(look);
}

/** While the test answers true, only the slot of the hand runs (a seek is under the performer's finger). */
export function holdFramesWhile(test: () => boolean): void {
  isHeld = test;
}

/** Starts the loop, or starts it afresh: the next frame steps by 0. */
export function startFrames(): void {
  if (!running) watchStillness(endRest);
  running = true;
  restartFrameTime();
  stayAwake();
  requestFrame();
}

/** Lets the next frame step by 0, so that a pause never becomes one long step. */
export function restartFrameTime(): void {
  previous = null;
}

/**
 * Runs one frame now; a frame still at work is waited for. The loop, the hidden page's clock and project
 * scripts all come through here, so two frames never overlap.
 */
export async function runFrame(now: number): Promise<void> {
  while (current) await current;
  current = runSlots(now).finally(() => {
    current = null;
  });
  return current;
}

/** True while a frame waits for one of its watchers. */
export function isFrameRunning(): boolean {
  return current !== null;
}

/** Hands the loop to another driver (the hidden page's worker clock) until `requestFrame` is called. */
export function cancelPendingFrame(): void {
  cancelAnimationFrame(pending);
  pending = 0;
  clearTimeout(beat);
  beat = undefined;
}

/** How long, in ms, the browser has owed the frame that it was asked for. */
export const frameIsOwedFor = (): number => (pending ? performance.now() - askedAt : 0);

/** Asks for the next animation frame, or the next beat; there is never more than one pending. */
export function requestFrame(): void {
  if (!running || pending || beat || document.hidden) return;
  if (isStill()) {
    beat = setTimeout(async () => {
      beat = undefined;
      await runFrame(performance.now());
      requestFrame();
    }, BEAT_MS);
    return;
  }
  askedAt = performance.now();
  pending = requestAnimationFrame(async (asked) => {
    pending = 0;
    const now = performance.now();
    await runFrame(now - asked > STALE_MS ? now : asked);
    requestFrame();
  });
}

function endRest(): void {
  if (!beat) return;
  cancelPendingFrame();
  // The first step does not include the time at rest.
  if (previous !== null) previous = performance.now();
  requestFrame();
}

async function runSlots(now: number): Promise<void> {
  // A frame's timestamp may lie a little before the moment that restarted the loop.
  const dt = previous === null ? 0 : Math.max(0, now - previous) / 1000;
  previous = now;
  const time: FrameTime = { now, dt };
  for (const [slot, watchers] of slots) {
    if (slot === "advance" && isHeld()) break;
    for (const watcher of watchers) {
      try {
        const work = slot === "hand" ? watcher(time) : ofItself(() => watcher(time));
        if (work) await work;
      } catch (error) {
        console.error(`[RAF] ${slot} failed:`, error);
      }
    }
  }
  // Also while the score is held: what lies over it goes with the hand.
  const writes = Array.from(layoutWatchers, (look) => attempt(() => look(time)));
  for (const write of writes) if (write) attempt(write);
}

function attempt<Answer>(task: () => Answer): Answer | undefined {
  try {
    return task();
  } catch (error) {
    console.error("[RAF] layout failed:", error);
    return undefined;
  }
}

publish({
  animate: runFrame,
  startAnimation: startFrames,
  // Frames go on while the transport stands; scripts may ask all the same.
  stopAnimation: () => {},
});
publishState<{ lastAnimationFrameTime: number | null; animationFrameId: number }>({
  lastAnimationFrameTime: {
    get: () => previous,
    set: (time) => {
      previous = time;
    },
  },
  animationFrameId: { get: () => pending },
});
