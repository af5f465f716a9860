import { fieldsOf } from "../engine/places.ts";
import { type ControlItem, keyField, sameThing } from "./controlItem.ts";

/** The project's file keeps these kinds, each in a map of its own; all others stay on their device. */
const MAP_OF_KIND = {
  o2pPreset: "presets",
  o2pSequence: "sequences",
  o2pLauncher: "launchers",
  preset: "padPresets",
  sequence: "padSequences",
  launcher: "padLaunchers",
  scene: "scenes",
  configuration: "configurations",
} as const;

/** Cues name what is kept of pads, and fire on every screen: it always belongs to the composition. */
export const isEverybodys = (kind: string | undefined): boolean =>
  isServerKind(kind) && !kind.startsWith("o2p");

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

const isServerKind = (kind: string | undefined): kind is ServerKind => KINDS.some((known) => known === kind);

export const isKeptByServer = ({ kind }: ControlItem) => isServerKind(kind);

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
  const here = new Map(local.map((item) => [sameThing(item), item.data]));
  const kept = local.filter((item) => {
    const key = sameThing(item);
    return !isKeptByServer(item) || unsent.has(key) || !(known.has(key) || gone.has(key));
  });
  return {
    items: [
      ...fromServer
        .filter((item) => !unsent.has(sameThing(item)))
        .map((item) => ({ ...item, data: withOwnView(item, here.get(sameThing(item))) })),
      ...kept,
    ],
    unsent: new Map([
      ...kept.filter(isKeptByServer).map((item) => [sameThing(item), item.updatedAt] as const),
      ...unsent,
    ]),
  };
}

/** How each screen shows a launcher: which bank, what its buttons do. */
const VIEW = ["currentBank", "mode", "tween", "visible"] as const;

function withOwnView({ kind, data }: ControlItem, here: unknown): unknown {
  if (kind !== "launcher") return data;
  const own = fieldsOf(here);
  return {
    ...Object.fromEntries(VIEW.filter((key) => key in own).map((key) => [key, own[key]])),
    ...fieldsOf(data),
  };
}

function withoutView(data: unknown): unknown {
  return Object.fromEntries(
    Object.entries(fieldsOf(data)).filter(([key]) => !VIEW.some((own) => own === key)),
  );
}

/** These of the composition's items as they are now, for the server. */
export function changesOf(unsent: Iterable<string>, items: readonly ControlItem[]): ServerChanges {
  const now = new Map(
    items.map((item) => [sameThing(item), item.kind === "launcher" ? withoutView(item.data) : item.data]),
  );
  const keys = [...unsent];
  const changesIn = (kind: ServerKind) => {
    const start = `${kind}:`;
    const own = keys.filter((key) => key.startsWith(start) && key !== start);
    return Object.fromEntries(own.map((key) => [key.slice(start.length), now.get(key) ?? null]));
  };
  return Object.fromEntries(KINDS.map((kind) => [MAP_OF_KIND[kind], changesIn(kind)])) as ServerChanges;
}
