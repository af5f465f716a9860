import { currentAct, onNewAct } from "./acts.ts";
import type { ListItem } from "./listItem.ts";
import { type ItemStep, type ListNow, planUndo, type UndoStep } from "./undoSteps.ts";

const MAX_HISTORY = 50;

/** What one performer has done to a list, a batch at a step. Nothing of it belongs to another project. */
export interface History<Item> {
  batch(change: () => void): void;
  /** Called for each change; outside of a batch it is not kept. Answers whether a batch is open. */
  note(id: string, change: ItemStep<Item>): boolean;
  undo(): void;
  redo(): void;
  /** The numbers of the acts that these two would take; 0 without one. */
  lastAct(): number;
  lastUndone(): number;
  forget(): void;
}

interface ActStep<Item> {
  readonly act: number;
  readonly step: UndoStep<Item>;
}

export function makeHistory<Item extends ListItem>(
  now: () => ListNow<Item>,
  act: (id: string, item: Item | null) => void,
): History<Item> {
  let undoSteps: ActStep<Item>[] = [];
  let redoSteps: ActStep<Item>[] = [];
  let open: Map<string, ItemStep<Item>> | null = null;

  function record(change: () => void, keep: (step: UndoStep<Item>) => void): void {
    const step = new Map<string, ItemStep<Item>>();
    open = step;
    try {
      change();
    } finally {
      open = null;
      if (step.size > 0) keep(step);
    }
  }

  /** Taking a step back is a step of its own, which the other list can take back. */
  function travel(from: ActStep<Item>[], to: ActStep<Item>[]): void {
    const last = from.pop();
    if (!last) return;
    const plan = planUndo(last.step, now());
    record(
      () => {
        for (const [id, item] of plan) act(id, item);
      },
      (step) => to.push({ act: last.act, step }),
    );
  }

  // In the other list, too: else that one would repeat what has long been overtaken.
  onNewAct(() => {
    redoSteps = [];
  });

  return {
    batch(change) {
      if (open) return change();
      record(change, (step) => {
        undoSteps = [...undoSteps, { act: currentAct(), step }].slice(-MAX_HISTORY);
      });
    },
    note(id, { before, after }) {
      const known = open?.get(id);
      open?.set(id, { before: known ? known.before : before, after });
      return open !== null;
    },
    undo: () => travel(undoSteps, redoSteps),
    redo: () => travel(redoSteps, undoSteps),
    lastAct: () => undoSteps.at(-1)?.act ?? 0,
    lastUndone: () => redoSteps.at(-1)?.act ?? 0,
    forget() {
      undoSteps = [];
      redoSteps = [];
    },
  };
}
