/** What belongs to one mounted drawing and goes with it: listeners through `signal`, anything else by `add`. */
export interface Scope {
  readonly signal: AbortSignal;
  /** Runs when the scope ends; at once when it has ended already. */
  add(cleanup: () => void): void;
  /** A scope that ends with this one, or earlier on its own. */
  child(): Scope;
  dispose(): void;
}

export function makeScope(): Scope {
  const controller = new AbortController();
  const cleanups = new Set<() => void>();
  const scope: Scope = {
    signal: controller.signal,
    add(cleanup) {
      if (controller.signal.aborted) run(cleanup);
      else cleanups.add(cleanup);
    },
    child() {
      const inner = makeScope();
      scope.add(inner.dispose);
      inner.add(() => cleanups.delete(inner.dispose));
      return inner;
    },
    dispose() {
      if (controller.signal.aborted) return;
      controller.abort();
      // Last come, first gone: what was built on something else goes before it.
      for (const cleanup of [...cleanups].reverse()) run(cleanup);
      cleanups.clear();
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
