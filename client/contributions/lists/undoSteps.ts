import type { Items, ListItem } from "./listItem.ts";
import { isSameValue } from "./sameValue.ts";

/** One item before and after what a performer has done in one go; null where it was not there. */
export interface ItemStep<Item> {
  readonly before: Item | null;
  readonly after: Item | null;
}

/** By id. */
export type UndoStep<Item> = ReadonlyMap<string, ItemStep<Item>>;

/**
 * What an item becomes when a step is taken back; null removes it, and undefined leaves it alone. Only the fields that
 * the step has changed go back, and only where nobody has changed them since.
 */
export function takeBack<Item extends ListItem>(
  { before, after }: ItemStep<Item>,
  now: Item | null,
): Item | null | undefined {
  if (!after) return now ? undefined : before;
  if (!now) return undefined;
  if (!before) return null;
  const fields = (Object.keys({ ...before, ...after }) as (keyof Item)[]).filter(
    (field) =>
      field !== "updatedAt" &&
      !isSameValue(before[field], after[field]) &&
      isSameValue(now[field], after[field]),
  );
  if (fields.length === 0) return undefined;
  const restored = { ...now };
  for (const field of fields) {
    if (field in before) restored[field] = before[field];
    else delete restored[field];
  }
  return restored;
}

/** What taking a step back would do to these items. */
export function planUndo<Item extends ListItem>(
  step: UndoStep<Item>,
  items: Items<Item>,
): ReadonlyMap<string, Item | null> {
  const plan = new Map<string, Item | null>();
  for (const [id, change] of step) {
    const restored = takeBack(change, items.get(id) ?? null);
    if (restored !== undefined) plan.set(id, restored);
  }
  return plan;
}
