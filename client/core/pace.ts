import { callOff, runAfter, type Timer } from "./runAfter.ts";
import type { Scope } from "./scope.ts";

/**
 * For what is sent many times a second. The task runs at once, and then no sooner than `ms` after its last run. Calls in
 * between lead to one run when that time is over, so that the last state is always sent.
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
