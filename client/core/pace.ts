import { runWithin } from "./runAfter.ts";
import type { Scope } from "./scope.ts";

/**
 * For what is sent many times a second. The task runs at once, and then no sooner than `ms` after its last run. Calls in
 * between lead to one run when that time is over, so that the last state is always sent.
 */
export function paced(ms: number, task: () => void, scope: Scope): () => void {
  let last = Number.NEGATIVE_INFINITY;
  let isWaiting = false;
  const attempt = () => {
    isWaiting = false;
    const wait = last + ms - performance.now();
    if (wait > 0) {
      isWaiting = true;
      runWithin(scope, wait, attempt);
      return;
    }
    last = performance.now();
    // It may ask for its next turn at once.
    task();
    last = performance.now();
  };
  return () => {
    if (!isWaiting && !scope.signal.aborted) attempt();
  };
}
