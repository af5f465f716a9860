import { onBackgroundTick } from "./backgroundClock.ts";

/** A page that is neither painted nor ticking, in a window not shown yet, still ends its load. */
const LONGEST_FRAME_MS = 1000;

/** Resolves after `count` frames have been painted, or as many ticks of a hidden page. */
export async function nextFrames(count: number): Promise<void> {
  for (let frame = 0; frame < count; frame++) await nextFrame();
}

/** Runs the task after `count` frames; tasks due in the same frame run in the order they were given. */
export function afterFrames(count: number, task: () => void): void {
  void nextFrames(count).then(task);
}

/** Resolves once a freshly mounted drawing has been laid out. */
export function settleDomForPropagate(): Promise<void> {
  return nextFrames(1);
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      stopTicks();
      resolve();
    };
    // The frame is painted after its callbacks: what goes on at once would keep it off the screen.
    const frame = requestAnimationFrame(() => setTimeout(end));
    const timer = setTimeout(end, LONGEST_FRAME_MS);
    const stopTicks = onBackgroundTick(end);
  });
}
