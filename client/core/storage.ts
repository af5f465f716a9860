/** Browser storage that never throws: a private window or a full store reads as empty and forgets. */
export interface SafeStorage {
  get(key: string): string | null;
  /** Nothing, or null, removes the key. */
  set(key: string, value: string | null): void;
}

export const storage = makeSafe(() => localStorage);

/** What this tab alone remembers, until it is closed. */
export const tabStorage = makeSafe(() => sessionStorage);

/** Where storage is forbidden, already asking for it throws. */
function makeSafe(ask: () => Storage): SafeStorage {
  return {
    get(key) {
      try {
        return ask().getItem(key);
      } catch {
        return null;
      }
    },
    set(key, value) {
      try {
        if (value === null) ask().removeItem(key);
        else ask().setItem(key, value);
      } catch (error) {
        console.warn(`[storage] could not keep "${key}":`, error);
      }
    },
  };
}
