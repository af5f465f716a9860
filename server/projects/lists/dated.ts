import { type MusicWay, wayBetween } from "../../../common/drawing/musicWay.ts";
import { isRecord } from "../../../common/isRecord.ts";
import { isSameValue } from "../../../common/sameValue.ts";
import { stampAfter } from "../../../common/stampAfter.ts";
import { joinLists, type Word } from "./joinLists.ts";
import type { ListSurroundings } from "./listSurroundings.ts";
import { type FileEntries, ProjectStore, type StoreKind } from "./projectStore.ts";

/** What says nothing of its own age, such as a place. */
export interface Dated<Value> extends Word {
  /** Undefined once it was taken away. */
  readonly value: Value | undefined;
}

type DatedEntries<Value> = ReadonlyMap<string, Dated<Value>>;
type MoveDated<Value> = (entries: DatedEntries<Value>, way: MusicWay) => DatedEntries<Value>;

/** `changedAt` is what their file says beside them. */
export function readDated<Value>(
  values: ReadonlyMap<string, Value>,
  changedAt: unknown,
): Map<string, Dated<Value>> {
  const times = new Map(Object.entries(isRecord(changedAt) ? changedAt : {}));
  const ids = new Set([...times.keys(), ...values.keys()]);
  return new Map(
    Array.from(ids, (id) => [id, { updatedAt: Number(times.get(id)) || 0, value: values.get(id) }]),
  );
}

export const changedAtIn = (entries: DatedEntries<unknown>): Readonly<Record<string, number>> =>
  Object.fromEntries(Array.from(entries, ([id, { updatedAt }]) => [id, updatedAt]));

export const valuesIn = <Value>(entries: DatedEntries<Value>): Map<string, Value> =>
  new Map(Array.from(entries).flatMap(([id, { value }]) => (value === undefined ? [] : [[id, value]])));

/** Undefined takes it away. What stays as it is keeps its age. */
export function setDated<Value>(
  store: ProjectStore<Dated<Value>>,
  project: string,
  id: string,
  value: Value | undefined,
): void {
  const before = store.entries(project).get(id);
  if (isSameValue(before?.value, value)) return;
  store.set(project, id, { updatedAt: stampAfter(before?.updatedAt), value });
}

/** All of them from now on. */
export function replaceDated<Value>(
  store: ProjectStore<Dated<Value>>,
  project: string,
  values: ReadonlyMap<string, Value>,
): void {
  for (const id of new Set([...store.entries(project).keys(), ...values.keys()]))
    setDated(store, project, id, values.get(id));
}

/** Opens their file. `tell` says that what was written elsewhere has joined them, and `move` brings them to their music. */
export function openDated<Value>(
  kind: StoreKind<Dated<Value>>,
  { files, disk }: ListSurroundings,
  tell: (project: string) => void,
  move: MoveDated<Value> = (entries) => entries,
): ProjectStore<Dated<Value>> {
  async function join(project: string, { entries, places }: FileEntries<Dated<Value>>): Promise<boolean> {
    const held = store.entries(project);
    const way = places && wayBetween(places.music, store.music(project));
    const { changed } = joinLists(
      { items: held },
      { items: way ? move(entries, way) : entries },
      (id, one, mine) => !(way || store.isUnwritten(project, id) || isSameValue(one.value, mine.value)),
    );
    // Whoever has changed it by hand did so now.
    for (const [id, { updatedAt, value }] of changed) {
      const known = held.get(id)?.updatedAt ?? 0;
      store.set(project, id, { updatedAt: updatedAt > known ? updatedAt : stampAfter(known), value });
    }
    if (changed.size > 0) tell(project);
    return changed.size > 0;
  }
  const store: ProjectStore<Dated<Value>> = new ProjectStore(kind, { ...files, join }, disk.events());
  return store;
}
