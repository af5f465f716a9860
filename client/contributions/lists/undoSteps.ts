import { bringToMusic } from "../../../common/drawing/moveItem.ts";
import type { MusicShift } from "../../../common/drawing/musicShift.ts";
import { isSameValue } from "../../../common/sameValue.ts";
import type { Items, ListItem } from "./listItem.ts";

/** One item before and after what a performer has done in one go; null where it was not there. */
export interface ItemStep<Item> {
  readonly before: Item | null;
  readonly after: Item | null;
}

/** A list as it stands, and where the music is by its places. */
export interface ListNow<Item> {
  readonly items: Items<Item>;
  readonly music?: MusicShift | undefined;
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

/** What taking a step back would do to these items. The music may have gone elsewhere since. */
export function planUndo<Item extends ListItem>(
  step: UndoStep<Item>,
  { items, music }: ListNow<Item>,
): ReadonlyMap<string, Item | null> {
  const plan = new Map<string, Item | null>();
  const bring = (item: Item | null) => item && bringToMusic(item, music);
  for (const [id, { before, after }] of step) {
    const restored = takeBack({ before: bring(before), after: bring(after) }, items.get(id) ?? null);
    if (restored !== undefined) plan.set(id, restored);
  }
  return plan;
}
