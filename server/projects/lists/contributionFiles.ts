/** The files in a project's folder that hold what performers add, and their rules. */
import { arePlaces } from "../../../common/drawing/movedAlike.ts";
import { isMusicWay, NO_WAY } from "../../../common/drawing/musicWay.ts";
import { isRecord } from "../../../common/isRecord.ts";
import { ADDED, IN_ONE_GO, REMEMBERED } from "../../limits.ts";
import { readableJson } from "../readableJson.ts";
import { changedAtIn, type Dated, readDated, valuesIn } from "./dated.ts";
import type { Places, StoreKind } from "./projectStore.ts";
import { readSavedList, type StoredItem, writeSavedList } from "./savedList.ts";

export interface DragPosition {
  readonly x: number;
  readonly y: number;
}

/** A file may be copied without its score, and a score without it. So each says to which drawing it belongs. */
function readPlaces({ placedOn, music }: { [Name in keyof Places]?: unknown }): Places | undefined {
  return arePlaces(placedOn) ? { placedOn, music: isMusicWay(music) ? music : NO_WAY } : undefined;
}

const savedList = {
  most: ADDED.list,
  weigh: ({ text }: StoredItem) => text.length + ADDED.eachItem,
  async read(text: Buffer) {
    const list = await readSavedList(text);
    const places = readPlaces(Object.fromEntries(list?.rest ?? []));
    return list && { entries: list.items, count: list.count, places };
  },
  write: (items: ReadonlyMap<string, StoredItem>, savedAt: number, places: Places | null) =>
    writeSavedList(items.values(), savedAt, { ...places }),
};

/** A list, and what was deleted from it. */
const listFiles = (name: string, tag: string, things: string) => ({
  items: {
    ...savedList,
    fileName: `${name}.json`,
    log: { tag, loaded: "items from file", from: "from file", to: "to file" },
  },
  deleted: {
    ...savedList,
    fileName: `${name}.deleted.json`,
    log: { tag: "DELETED", loaded: `deleted ${things}`, from: `deleted ${things}`, to: `deleted ${things}` },
  },
});

export const annotationFiles = listFiles("annotations", "ANNOTATION", "annotations");
export const audioObjectFiles = listFiles("audio-objects", "AUDIO_OBJECT", "audio objects");

export const dragPositionsFile: StoreKind<Dated<DragPosition>> = {
  fileName: "drag-positions.json",
  // All of them go to everybody who joins.
  most: REMEMBERED,
  weigh: (_position, id) => id.length + 100,
  log: {
    tag: "DRAG",
    loaded: "positions from file",
    from: "from file",
    to: "to file",
    isQuietWhenEmpty: true,
  },
  async read(text) {
    const { positions, changedAt } = JSON.parse(text.toString("utf8")) ?? {};
    if (typeof positions !== "object" || positions === null) return null;
    const read = new Map<string, DragPosition>(Object.entries(positions));
    return { entries: readDated(read, changedAt), count: read.size };
  },
  write(entries, savedAt) {
    const positions = Object.fromEntries(valuesIn(entries));
    return readableJson({ version: 1, savedAt, positions, changedAt: changedAtIn(entries) });
  },
};

/** What performers have done to staves while the piece runs, and what they have written there themselves. */
export const notationCuesFile: StoreKind<Dated<unknown>> = {
  fileName: "notation-cues.json",
  // They come in one message.
  most: IN_ONE_GO.bytes,
  weigh: () => 0,
  log: { tag: "NOTATION", loaded: "cues from file", from: "from file", to: "to file" },
  async read(text) {
    const { cues, changedAt, ...rest } = JSON.parse(text.toString("utf8")) ?? {};
    return Array.isArray(cues)
      ? { entries: readDated(cuesById(cues), changedAt), count: cues.length, places: readPlaces(rest) }
      : null;
  },
  write(entries, savedAt, places) {
    const cues = [...valuesIn(entries).values()];
    return readableJson({ version: 1, savedAt, cues, changedAt: changedAtIn(entries), ...places });
  },
};

export const cuesById = (cues: readonly unknown[]): ReadonlyMap<string, unknown> =>
  new Map(cues.map((cue) => [String(isRecord(cue) ? cue["uid"] : JSON.stringify(cue)), cue]));
