import * as v from "valibot";
import { isShallow } from "../../../common/isShallow.ts";
import type { ControlItem } from "./controlItem.ts";

const text = v.optional(v.string());
const time = v.optional(v.pipe(v.number(), v.finite()));
const storedItem = v.looseObject({
  id: text,
  kind: text,
  name: text,
  uid: text,
  scope: text,
  createdAt: time,
  updatedAt: time,
});

/**
 * The items of a list that comes from a file or from the browser's storage, which people edit and other versions wrote.
 * What is no item is left out. What an item says is checked where it is used.
 */
export function readItems(list: readonly unknown[], makeId: (kind: string) => string): ControlItem[] {
  const ids = new Set<string>();
  return list.flatMap((entry) => {
    const read = v.safeParse(storedItem, entry);
    if (!read.success || !isShallow(entry)) return [];
    const { id, kind, createdAt = Date.now(), updatedAt = createdAt } = read.output;
    const own = id && !ids.has(id) ? id : makeId(kind ?? "item");
    ids.add(own);
    return [{ ...(read.output as object), id: own, createdAt, updatedAt }];
  });
}
