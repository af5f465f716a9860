/** The files in a project's folder that hold what performers add, and their rules. */
import { arePlaces } from "../../../common/drawing/movedAlike.ts";
import { isMusicWay, NO_WAY } from "../../../common/drawing/musicWay.ts";
import { ADDED, IN_ONE_GO, REMEMBERED } from "../../limits.ts";
import { readableJson } from "../readableJson.ts";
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

export const annotationsFile: StoreKind<StoredItem> = {
  ...savedList,
  fileName: "annotations.json",
  log: { tag: "ANNOTATION", loaded: "items from file", from: "from file", to: "to file" },
  // A page that works on this folder itself writes back what it was sent: only new ids are news.
  isNews: (onDisk, held) => [...onDisk.keys()].some((id) => !held.has(id)),
};

export const audioObjectsFile: StoreKind<StoredItem> = {
  ...savedList,
  fileName: "audio-objects.json",
  log: { tag: "AUDIO_OBJECT", loaded: "items from file", from: "from file", to: "to file" },
  isNews: () => true,
};

export const deletedAnnotationsFile: StoreKind<StoredItem> = {
  ...savedList,
  fileName: "annotations.deleted.json",
  log: deletedLog("annotations"),
};

export const deletedAudioObjectsFile: StoreKind<StoredItem> = {
  ...savedList,
  fileName: "audio-objects.deleted.json",
  log: deletedLog("audio objects"),
};

export const dragPositionsFile: StoreKind<DragPosition> = {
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
    const { positions } = JSON.parse(text.toString("utf8")) ?? {};
    if (typeof positions !== "object" || positions === null) return null;
    const entries = new Map<string, DragPosition>(Object.entries(positions));
    return { entries, count: entries.size };
  },
  write: (entries, savedAt) => readableJson({ version: 1, savedAt, positions: Object.fromEntries(entries) }),
};

/** The cues that performers write for staves while the piece runs. They belong together: one entry holds them all. */
export const notationCuesFile: StoreKind<unknown[]> = {
  fileName: "notation-cues.json",
  // They come in one message.
  most: IN_ONE_GO.bytes,
  weigh: () => 0,
  log: { tag: "NOTATION", loaded: "cues from file", from: "from file", to: "to file" },
  async read(text) {
    const { cues, ...rest } = JSON.parse(text.toString("utf8")) ?? {};
    return Array.isArray(cues)
      ? { entries: new Map([["cues", cues]]), count: cues.length, places: readPlaces(rest) }
      : null;
  },
  write: (entries, savedAt, places) =>
    readableJson({
      version: 1,
      savedAt,
      cues: entries.get("cues") ?? [],
      ...(places && { placedOn: places.placedOn }),
    }),
};

function deletedLog(things: string) {
  return { tag: "DELETED", loaded: `deleted ${things}`, from: `deleted ${things}`, to: `deleted ${things}` };
}
