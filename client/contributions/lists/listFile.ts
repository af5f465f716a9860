import { isMusicShift, type MusicShift } from "../../../common/drawing/musicShift.ts";
import { Refusal } from "../../core/askServer.ts";
import { fileAt, writeFileAt } from "../../files/folderFiles.ts";
import { textOf } from "../../files/textOf.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { isListItem, type ListItem, type ListName, LOG_TAGS } from "./listItem.ts";

/** Where each list lies: on the server, and in the project's folder. */
const PLACES: Readonly<Record<ListName, { readonly route: string; readonly file: string }>> = {
  annotation: { route: "/api/annotations/", file: "annotations.json" },
  audio_object: { route: "/api/audio-objects/", file: "audio-objects.json" },
};

export interface ReadList {
  readonly items: readonly ListItem[];
  /** Where the music is as the items have their places. Only the server knows. */
  readonly music?: MusicShift | undefined;
}

/** The server has no such project, which may come back with its folder. */
export class MissingProject extends Error {}

/** Everything that is kept of a list, whatever its scope. Rejects when it could not be read. */
export async function readList(
  name: ListName,
  project: string,
  folder: FileSystemDirectoryHandle | null,
  signal: AbortSignal,
): Promise<ReadList> {
  const { route, file } = PLACES[name];
  if (folder) {
    const found = await fileAt(folder, file).catch(noneIfMissing);
    return found ? { items: itemsIn(JSON.parse(await textOf(found))) } : { items: [] };
  }
  const response = await fetch(route + encodeURIComponent(project), { signal });
  if (!response.ok) throw new Error(`The server answers ${response.status}`);
  const list = await response.json();
  return { items: itemsIn(list), music: isMusicShift(list.music) ? list.music : undefined };
}

function noneIfMissing(error: unknown): null {
  if (error instanceof DOMException && error.name === "NotFoundError") return null;
  throw error;
}

/** Writes whole lists into folders of this machine, one save at a time: of several for one folder, the last counts. */
export function makeFolderSaves(name: ListName) {
  const waiting = new Map<FileSystemDirectoryHandle, readonly ListItem[]>();
  let isWriting = false;
  return async (folder: FileSystemDirectoryHandle, items: readonly ListItem[]): Promise<void> => {
    waiting.set(folder, items);
    if (isWriting) return;
    isWriting = true;
    // What comes in meanwhile has its turn as well.
    for (const [next, list] of waiting) {
      waiting.delete(next);
      try {
        await writeFileAt(next, PLACES[name].file, savedList({ items: list }));
      } catch (error) {
        console.error(`${LOG_TAGS[name]} Failed to save to the folder:`, error);
        showNotice("What is written on the score could not be saved into the project's folder.");
      }
    }
    isWriting = false;
  };
}

/**
 * Hands changes to the server, which merges them with its list and tells the room. Rejects with a `Refusal` when it
 * will never take them, with a `MissingProject`, and with another error when it may soon do so.
 */
export async function mergeIntoList(
  name: ListName,
  project: string,
  changes: { readonly items: readonly ListItem[]; readonly removed: readonly string[] },
): Promise<void> {
  const response = await fetch(PLACES[name].route + encodeURIComponent(project), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: savedList(changes),
    // All that comes later waits for its end.
    signal: AbortSignal.timeout(60_000),
  });
  if (response.ok) return;
  const reply = await response.json().catch(() => null);
  const problem = String(reply?.error ?? `The server answers ${response.status}`);
  if (response.status === 404) throw new MissingProject(problem);
  throw response.status < 500 ? new Refusal(problem) : new Error(problem);
}

function savedList(members: object): string {
  return JSON.stringify({ version: 1, savedAt: Date.now(), ...members });
}

function itemsIn(list: unknown): ListItem[] {
  const isList = typeof list === "object" && list !== null && "items" in list && Array.isArray(list.items);
  return isList ? (list.items as unknown[]).filter(isListItem) : [];
}
