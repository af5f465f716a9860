import { callOff, runAfter, type Timer } from "./runAfter.ts";
import type { Scope } from "./scope.ts";

/**
 * For what is said many times a second: the task runs at once, and then no sooner than `ms` after the last time. What
 * comes in between is made up for once, so that the last word is always said.
 */
export function paced(ms: number, task: () => void, scope: Scope): () => void {
  let last = Number.NEGATIVE_INFINITY;
  let timer: Timer | undefined;
  const attempt = () => {
    timer = undefined;
    const wait = last + ms - performance.now();
    if (wait > 0) {
      timer = runAfter(wait, attempt);
      return;
    }
    last = performance.now();
    // It may ask for its next turn at once.
    task();
    last = performance.now();
  };
  scope.add(() => callOff(timer));
  return () => {
    if (timer === undefined && !scope.signal.aborted) attempt();
  };
}
