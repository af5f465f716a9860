/** Longest wait for one frame: a hidden page gets none, and its load must still end. */
const LONGEST_FRAME_MS = 50;

/** Resolves after `count` animation frames, or soon after in a hidden page. */
export async function nextFrames(count: number): Promise<void> {
  for (let frame = 0; frame < count; frame++) await nextFrame();
}

/** Runs the task after `count` frames; tasks due in the same frame run in the order they were given. */
export function afterFrames(count: number, task: () => void): void {
  void nextFrames(count).then(task);
}

/** Resolves once a freshly mounted drawing has been laid out. */
export function settleDomForPropagate(): Promise<void> {
  return nextFrames(2);
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      resolve();
    };
    const frame = requestAnimationFrame(done);
    const timer = setTimeout(done, LONGEST_FRAME_MS);
  });
}
