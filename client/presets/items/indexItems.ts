import { type ControlItem, itemKey } from "./controlItem.ts";

/** By kind, then by name or uid. */
export type ItemIndex = ReadonlyMap<string, ReadonlyMap<string, ControlItem>>;

export interface ItemLists {
  /** Made because somebody asked for them. Nobody has changed them yet, so all others come before them. */
  readonly untouched: readonly ControlItem[];
  /** They belong to the composition. */
  readonly items: readonly ControlItem[];
  /** They belong to this performer, and hide those of the composition that have the same name. */
  readonly userItems: readonly ControlItem[];
}

export function indexItems({ untouched, items, userItems }: ItemLists): ItemIndex {
  const index = new Map<string, Map<string, ControlItem>>();
  const own = userItems.map((item) => ({ ...item, _isUserLocal: true }));
  for (const item of [...untouched, ...items, ...own]) {
    const key = itemKey(item);
    if (!item.kind || !key) continue;
    const ofKind = index.get(item.kind) ?? new Map<string, ControlItem>();
    index.set(item.kind, ofKind.set(key, item));
  }
  return index;
}
