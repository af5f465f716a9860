import type { StoredItem } from "./savedList.ts";

type Items = ReadonlyMap<string, StoredItem>;

export interface ListMerge {
  readonly changed: readonly StoredItem[];
  readonly removed: readonly string[];
}

/**
 * What a client's whole list changes in the room's. The newer copy of an item wins; an item that the client
 * lacks is only gone when it says so; a deleted one returns only when it was changed since.
 */
export function mergeLists(
  held: Items,
  deleted: Items,
  posted: Items,
  removed: readonly string[],
): ListMerge {
  return {
    changed: [...posted.values()].filter((item) => {
      const known = held.get(item.id) ?? deleted.get(item.id);
      return !known || item.updatedAt > known.updatedAt;
    }),
    removed: removed.filter((id) => held.has(id) && !posted.has(id)),
  };
}
