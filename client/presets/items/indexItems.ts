import { type ControlItem, itemKey } from "./controlItem.ts";
import { isEverybodys } from "./serverItems.ts";

/** By kind, then by name or uid. */
export type ItemIndex = ReadonlyMap<string, ReadonlyMap<string, ControlItem>>;

export interface ItemLists {
  /** Items that were made because somebody asked for them. Nobody has changed them yet, so all others come before them. */
  readonly untouched: readonly ControlItem[];
  /** They belong to the composition. */
  readonly items: readonly ControlItem[];
  /** This performer's own. They hide the composition's of the same name, but not those of pads, from older versions. */
  readonly userItems: readonly ControlItem[];
}

export function indexItems({ untouched, items, userItems }: ItemLists): ItemIndex {
  const index = new Map<string, Map<string, ControlItem>>();
  const own = userItems.map((item) => ({ ...item, _isUserLocal: true }));
  const [older, theirs] = [true, false].map((is) => own.filter(({ kind }) => isEverybodys(kind) === is));
  for (const item of [...untouched, ...older!, ...items, ...theirs!]) {
    const key = itemKey(item);
    if (!item.kind || !key) continue;
    const ofKind = index.get(item.kind) ?? new Map<string, ControlItem>();
    index.set(item.kind, ofKind.set(key, item));
  }
  return index;
}
