/** Those who want to hear of something. One that fails is logged, and the others still hear. */
export interface Listeners<Told extends readonly unknown[]> {
  /** The answer ends it. */
  readonly add: (listener: (...told: Told) => void) => () => void;
  readonly tell: (...told: Told) => void;
  readonly isHeard: () => boolean;
}

/** Stands behind each `onSomething`. `complaint` is what the log says before the error of one that fails. */
export function makeListeners<Told extends readonly unknown[] = []>(complaint: string): Listeners<Told> {
  const listeners = new Set<(...told: Told) => void>();
  return {
    add(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    isHeard: () => listeners.size > 0,
    tell(...told) {
      for (const listener of listeners) {
        try {
          listener(...told);
        } catch (error) {
          console.error(complaint, error);
        }
      }
    },
  };
}
