import { send } from "../../core/room.ts";
import { announce } from "../../core/windowEvents.ts";
import { type PresetScope, presets } from "../../state/presetScope.ts";
import { type ControlItem, keyField, sameThing } from "./controlItem.ts";
import { changeOpenItems, itemIndex, openItems } from "./openItems.ts";
import { readItems } from "./readItems.ts";
import { forceSave, save } from "./savedItems.ts";
import { isEverybodys, isKeptByServer } from "./serverItems.ts";
import { uniqueId } from "./uniqueId.ts";

/** What somebody wants to keep. Ids and times are given here. */
export type NewItem = Partial<ControlItem>;

type ListName = "items" | "userItems" | "untouched";

let lastChange = 0;

/** It joins the composition or this performer's own, as the preset scope says, unless `scope` or its kind does. */
export function addItem(given: NewItem, scope: PresetScope = scopeOf(given)): ControlItem {
  const item = { ...complete(given), _isUserLocal: scope === "user" };
  if (scope === "user") put("userItems", [...openItems().userItems, item]);
  else {
    put("items", [...openItems().items, item], item);
    tellOthers(null, item);
  }
  return item;
}

const scopeOf = ({ kind }: NewItem): PresetScope =>
  isEverybodys(kind) ? "composition" : presets.presetScope;

/** Null when there is no such item. */
export function updateItem(id: string, patch: NewItem): ControlItem | null {
  const found = find(id);
  if (!found) return null;
  const { list, item } = found;
  const next = { ...item, ...patch, id, updatedAt: Date.now() };
  // What older versions kept here for one performer alone, all have from now on.
  if (list === "untouched" || (list === "userItems" && isEverybodys(item.kind))) {
    put(list, without(list, id));
    return addItem(next);
  }
  const items = openItems()[list].map((other) => (other.id === id ? next : other));
  if (list === "userItems") put(list, items);
  else {
    put(list, items, item, next);
    tellOthers(item, next);
  }
  return next;
}

export function deleteItem(id: string): boolean {
  const found = find(id);
  if (!found) return false;
  const { list, item } = found;
  if (list !== "items") put(list, without(list, id));
  else {
    put(list, without(list, id), item);
    tellOthers(item, null);
  }
  return true;
}

/** Of a name or uid that both have, the performer's own. */
export function getByKind(kind: string, key: string): ControlItem | null {
  return itemIndex().get(kind)?.get(key) ?? null;
}

export function listByKind(kind: string): string[] {
  return [...(itemIndex().get(kind)?.keys() ?? [])];
}

/** Under the name or uid, replacing what is there. */
export function saveByKind(kind: string, key: string, data: unknown): ControlItem {
  const known = getByKind(kind, key);
  const updated = known && updateItem(known.id, { data });
  return updated ?? addItem({ kind, [keyField(kind)]: key, data, scope: "local" });
}

export function deleteByKind(kind: string, key: string): boolean {
  const known = getByKind(kind, key);
  return known !== null && deleteItem(known.id);
}

/** It is there for everybody here to find, but is only kept once somebody changes it. */
export function getOrCreateByKind(kind: string, key: string, data: unknown): ControlItem {
  const known = getByKind(kind, key);
  if (known) return known;
  const item = complete({ kind, [keyField(kind)]: key, data, scope: "local" });
  changeOpenItems({ untouched: [...openItems().untouched, item] });
  return item;
}

/** Adds a file's items to those of the composition, or puts them in their place. */
export function importItems(list: readonly unknown[], { merge = false }: { merge?: boolean } = {}): void {
  const { items } = openItems();
  const read = readItems(list, uniqueId);
  const ids = new Set(items.map(({ id }) => id));
  const next = merge ? [...items, ...read.filter(({ id }) => !ids.has(id))] : read;
  put("items", next, ...(merge ? next.slice(items.length) : [...items, ...read]));
  forceSave();
  announce("controlxy:launcherRefresh", {});
}

function complete(given: NewItem): ControlItem {
  const now = Date.now();
  return {
    ...given,
    id: given.id || uniqueId(given.kind || "item"),
    createdAt: given.createdAt ?? now,
    updatedAt: given.updatedAt ?? now,
  };
}

function find(id: string): { list: ListName; item: ControlItem } | null {
  for (const list of ["items", "userItems", "untouched"] as const) {
    const item = openItems()[list].find((other) => other.id === id);
    if (item) return { list, item };
  }
  return null;
}

const without = (list: ListName, id: string) => openItems()[list].filter((item) => item.id !== id);

/** `touched` is what the server has to be told of. */
function put(list: ListName, items: readonly ControlItem[], ...touched: readonly ControlItem[]): void {
  lastChange = Math.max(lastChange + 1, Date.now());
  const unsent = touched.filter(isKeptByServer).map((item) => [sameThing(item), lastChange] as const);
  changeOpenItems({ [list]: items, unsent: new Map([...openItems().unsent, ...unsent]) });
  save();
}

/** Items that a score's own scripts share. */
function tellOthers(before: ControlItem | null, now: ControlItem | null): void {
  const { project } = openItems();
  if (now?.scope === "shared") send(before ? "controlxy_update" : "controlxy_add", { project, item: now });
  else if (before?.scope === "shared") send("controlxy_delete", { project, id: before.id });
}
