/** What belongs to one mounted drawing and goes with it: listeners through `signal`, anything else by `add`. */
export interface Scope {
  readonly signal: AbortSignal;
  /**
   * Runs when the scope ends; at once when it has ended already. The answer runs it earlier, and the scope forgets it: what
   * begins often within something that lasts ends by that, or has a child of its own.
   */
  add(cleanup: () => void): () => void;
  /** A scope that ends with this one, or earlier on its own. */
  child(): Scope;
  dispose(): void;
}

/** One for all: each new one would keep all that stood on the stack as it was made. */
const ENDED = new DOMException("The scope has ended.", "AbortError");

export function makeScope(): Scope {
  const controller = new AbortController();
  const cleanups = new Set<() => void>();
  const scope: Scope = {
    signal: controller.signal,
    add(cleanup) {
      const end = () => {
        if (cleanups.delete(cleanup)) run(cleanup);
      };
      cleanups.add(cleanup);
      if (controller.signal.aborted) end();
      return end;
    },
    child() {
      const inner = makeScope();
      inner.add(scope.add(inner.dispose));
      return inner;
    },
    dispose() {
      if (controller.signal.aborted) return;
      controller.abort(ENDED);
      // Last come, first gone: what was built on something else goes before it.
      for (const cleanup of [...cleanups].reverse()) if (cleanups.delete(cleanup)) run(cleanup);
    },
  };
  return scope;
}

function run(cleanup: () => void): void {
  try {
    cleanup();
  } catch (error) {
    console.error("[scope] clean-up failed:", error);
  }
}
