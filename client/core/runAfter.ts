import { onBackgroundTick } from "./backgroundClock.ts";
import type { Scope } from "./scope.ts";

/**
 * Timers that keep their time in a hidden page, where the browser's own come a second late or more. Whatever is
 * heard or sent at a certain moment waits with these.
 */
export type Timer = ReturnType<typeof setTimeout>;

interface Waiting {
  /** Milliseconds of the page's monotonic clock. */
  readonly due: number;
  readonly task: () => void;
}

const waiting = new Map<Timer, Waiting>();

export function runAfter(ms: number, task: () => void): Timer {
  const timer: Timer = setTimeout(() => run(timer), ms);
  waiting.set(timer, { due: performance.now() + ms, task });
  return timer;
}

/** Runs a task after so many ms, unless the scope ends before. The scope keeps nothing of it once it has run. */
export function runWithin({ add }: Scope, ms: number, task: () => void): void {
  const timer = runAfter(ms, () => {
    leave();
    task();
  });
  const leave = add(() => callOff(timer));
}

export function callOff(timer: Timer | undefined): void {
  if (timer === undefined) return;
  clearTimeout(timer);
  waiting.delete(timer);
}

function run(timer: Timer): void {
  const task = waiting.get(timer)?.task;
  callOff(timer);
  task?.();
}

onBackgroundTick((now) => {
  for (const [timer, { due }] of waiting) if (due <= now) run(timer);
});
