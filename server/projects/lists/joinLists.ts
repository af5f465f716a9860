/** What somebody has said of one item: its last copy, or the copy that was deleted. */
export interface Word {
  /** Milliseconds since the epoch; 0 when it does not say. */
  readonly updatedAt: number;
}

/** One side of a list, by the ids of its items. */
export interface ListSide<Entry extends Word> {
  readonly items?: ReadonlyMap<string, Entry>;
  /** As they were last. */
  readonly deleted?: ReadonlyMap<string, Entry>;
}

/**
 * What another side of a list changes in the one that is held, be that a page's, or a file that has come back from a journey.
 * Of each item the later word counts. One that the other side lacks is only gone where that has deleted it, and a deleted one
 * returns only when it was changed since. Of two copies of one time, `isEdited` says whether theirs counts.
 */
export function joinLists<Entry extends Word>(
  held: ListSide<Entry>,
  { items = new Map(), deleted = new Map() }: ListSide<Entry>,
  isEdited: (id: string, theirs: Entry, held: Entry) => boolean = () => false,
): { readonly changed: ReadonlyMap<string, Entry>; readonly removed: ReadonlyMap<string, Entry> } {
  const laterOf = (id: string, { updatedAt }: Entry) =>
    updatedAt - ((held.items?.get(id) ?? held.deleted?.get(id))?.updatedAt ?? Number.NEGATIVE_INFINITY);
  const changed = [...items].filter(([id, item]) => {
    const mine = held.items?.get(id);
    const later = laterOf(id, item);
    return later > 0 || (later === 0 && mine && isEdited(id, item, mine));
  });
  const removed = [...deleted].filter(([id, copy]) => {
    const later = laterOf(id, copy);
    return !items.has(id) && (later > 0 || (later === 0 && held.items?.has(id)));
  });
  return { changed: new Map(changed), removed: new Map(removed) };
}
