import { setImmediate } from "node:timers/promises";

/**
 * Long work shares its thread with the room's clock: `await` the returned function between steps, and
 * messages that wait get their turn at least every millisecond.
 */
export function makeSteps(longest = 1): () => Promise<void> | undefined {
  let since = performance.now();
  return () => {
    if (performance.now() - since < longest) return undefined;
    return setImmediate().then(() => {
      since = performance.now();
    });
  };
}
