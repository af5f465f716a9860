import { makeListeners } from "../../core/listeners.ts";

let count = 0;
let current = 0;
const begins = makeListeners("[annotations] What was taken back can still be repeated:");

/** Called as a performer does something new. */
export const onNewAct = begins.add;

/** Numbers what a performer does: all that happens in one go, in however many lists, is one act, and one step back. */
export function currentAct(): number {
  if (current === 0) {
    current = ++count;
    begins.tell();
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

export const canUndo = (lists: readonly ActingList[]): boolean => lists.some((list) => list.lastAct() > 0);
export const canRedo = (lists: readonly ActingList[]): boolean => lists.some((list) => list.lastUndone() > 0);

/** Takes back what the performer has done last, in whichever of the lists. */
export function undoAct(lists: readonly ActingList[]): void {
  const last = Math.max(...lists.map((list) => list.lastAct()));
  for (const list of lists) if (last > 0 && list.lastAct() === last) list.undo();
}

/** What was taken back last is the earliest of all that has been. */
export function redoAct(lists: readonly ActingList[]): void {
  const next = Math.min(...lists.map((list) => list.lastUndone() || Number.POSITIVE_INFINITY));
  for (const list of lists) if (list.lastUndone() === next) list.redo();
}
