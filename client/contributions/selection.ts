import { makeListeners } from "../core/listeners.ts";
import { registerEscapeLayer } from "../ui/escape.ts";
import { onEditMode } from "./editMode.ts";
import type { Point } from "./scorePoints.ts";

/** What the performer has chosen in the edit mode, by id: notes and sounds alike. */
const chosen = new Set<string>();
const changes = makeListeners("[annotations] A selection was not shown:");

export const selection: ReadonlySet<string> = chosen;
export const onSelection = changes.add;

/** In place of what was chosen before. */
export function select(...ids: readonly string[]): void {
  chosen.clear();
  addToSelection(...ids);
}

function addToSelection(...ids: readonly string[]): void {
  for (const id of ids) chosen.add(id);
  changes.tell();
}

export function toggleSelected(id: string): void {
  if (!chosen.delete(id)) chosen.add(id);
  changes.tell();
}

/** What is chosen moves together, whichever of it is under the hand. */
export interface GroupMove {
  /** World units from where it was at the press. */
  move(by: Point): void;
  /** Cancelled, all of it goes back. */
  end(isCancelled: boolean): void;
}

const kinds: ((ids: ReadonlySet<string>) => GroupMove)[] = [];

/** Each kind of contribution moves its own; the ids of others are passed over. */
export function joinGroupMoves(begin: (ids: ReadonlySet<string>) => GroupMove): void {
  kinds.push(begin);
}

/** Begins to move what is under the hand, and with it all that is chosen when it is chosen itself. */
export function beginGroupMove(id: string): GroupMove {
  const ids = new Set(chosen.has(id) ? chosen : [id]);
  const moves = kinds.map((begin) => begin(ids));
  return {
    move(by) {
      for (const each of moves) each.move(by);
    },
    end(isCancelled) {
      for (const each of moves) each.end(isCancelled);
    },
  };
}

onEditMode((isOn) => {
  if (!isOn && chosen.size > 0) select();
});
registerEscapeLayer({
  id: "surface-selection",
  tier: "selection",
  isActive: () => chosen.size > 0,
  dismiss: () => select(),
});
