import { type ControlItem, keyField, sameThing } from "./controlItem.ts";

/** The project's file keeps these kinds, each in a map of its own; all others stay on their device. */
const MAP_OF_KIND = {
  o2pPreset: "presets",
  o2pSequence: "sequences",
  o2pLauncher: "launchers",
} as const;

type ServerKind = keyof typeof MAP_OF_KIND;
type PresetMap = (typeof MAP_OF_KIND)[ServerKind];

const KINDS = Object.keys(MAP_OF_KIND) as ServerKind[];

/** The project's file as the server answers it. */
export interface ServerRecord
  extends Partial<Readonly<Record<PresetMap, Readonly<Record<string, unknown>>>>> {
  readonly updatedAt?: number;
  readonly removed?: Partial<Readonly<Record<PresetMap, readonly string[]>>>;
}

/** What is told of items: their data, or null where they are gone. */
export type ServerChanges = Readonly<Record<PresetMap, Readonly<Record<string, unknown>>>>;

export const isKeptByServer = ({ kind }: ControlItem) => KINDS.some((known) => known === kind);

export function itemsOfRecord(record: ServerRecord, makeId: (kind: string) => string): ControlItem[] {
  const time = record.updatedAt ?? Date.now();
  return KINDS.flatMap((kind) =>
    Object.entries(record[MAP_OF_KIND[kind]] ?? {}).map(([key, data]) => ({
      id: makeId(kind),
      kind,
      [keyField(kind)]: key,
      data,
      scope: "local",
      createdAt: time,
      updatedAt: time,
    })),
  );
}

/** What the server has yet to be told, and since when. */
export type Unsent = ReadonlyMap<string, number>;

/**
 * The project's items as this device and the server know them. What a performer has changed here since the server was
 * last told holds; in all else the server is right. What it has never heard of is kept, and told.
 */
export function mergeItems(
  record: ServerRecord,
  fromServer: readonly ControlItem[],
  local: readonly ControlItem[],
  unsent: Unsent,
): { items: ControlItem[]; unsent: Unsent } {
  const known = new Set(fromServer.map(sameThing));
  const gone = new Set(
    KINDS.flatMap((kind) =>
      (record.removed?.[MAP_OF_KIND[kind]] ?? []).map((key) => sameThing({ kind, [keyField(kind)]: key })),
    ),
  );
  const kept = local.filter((item) => {
    const key = sameThing(item);
    return !isKeptByServer(item) || unsent.has(key) || !(known.has(key) || gone.has(key));
  });
  return {
    items: [...fromServer.filter((item) => !unsent.has(sameThing(item))), ...kept],
    unsent: new Map([
      ...kept.filter(isKeptByServer).map((item) => [sameThing(item), item.updatedAt] as const),
      ...unsent,
    ]),
  };
}

/** These of the composition's items as they are now, for the server. */
export function changesOf(unsent: Iterable<string>, items: readonly ControlItem[]): ServerChanges {
  const now = new Map(items.map((item) => [sameThing(item), item.data]));
  const keys = [...unsent];
  const changesIn = (kind: ServerKind) => {
    const start = `${kind}:`;
    const own = keys.filter((key) => key.startsWith(start) && key !== start);
    return Object.fromEntries(own.map((key) => [key.slice(start.length), now.get(key) ?? null]));
  };
  return {
    presets: changesIn("o2pPreset"),
    sequences: changesIn("o2pSequence"),
    launchers: changesIn("o2pLauncher"),
  };
}
