let count = 0;
let current = 0;

/**
 * The number of what a performer does just now. All that happens in one go is one act, in however many lists, so that
 * one step takes it back.
 */
export function currentAct(): number {
  if (current === 0) {
    current = ++count;
    queueMicrotask(() => {
      current = 0;
    });
  }
  return current;
}

interface ActingList {
  /** The numbers of the acts that `undo` and `redo` would take; 0 without one. */
  lastAct(): number;
  lastUndone(): number;
  undo(): void;
  redo(): void;
}

/** Takes back what the performer has done last, in whichever of the lists. */
export function undoAct(lists: readonly ActingList[]): void {
  const last = Math.max(...lists.map((list) => list.lastAct()));
  for (const list of lists) if (last > 0 && list.lastAct() === last) list.undo();
}

/** Nothing comes back any more once something new has been done. */
export function redoAct(lists: readonly ActingList[]): void {
  const next = Math.min(...lists.map((list) => list.lastUndone() || Number.POSITIVE_INFINITY));
  if (lists.some((list) => list.lastAct() > next)) return;
  for (const list of lists) if (list.lastUndone() === next) list.redo();
}
