import { Refusal } from "../../core/askServer.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { isListItem, type ListItem, type ListName, LOG_TAGS } from "./listItem.ts";

/** Where each list lies: on the server, and in the project's folder. */
const PLACES: Readonly<Record<ListName, { readonly route: string; readonly file: string }>> = {
  annotation: { route: "/api/annotations/", file: "annotations.json" },
  audio_object: { route: "/api/audio-objects/", file: "audio-objects.json" },
};

/** The project is open from a folder on this machine, and the server knows nothing of it. */
export function isInFolder(project: string): boolean {
  return localProjectFS.isActiveForProject(project);
}

/** Everything that is kept of a list, whatever its scope. Rejects when it could not be read. */
export async function readList(name: ListName, project: string): Promise<ListItem[]> {
  const { route, file } = PLACES[name];
  if (isInFolder(project)) {
    return (await localProjectFS.hasFile(file)) ? itemsIn(await localProjectFS.readJSON(file)) : [];
  }
  const response = await fetch(route + encodeURIComponent(project));
  if (!response.ok) throw new Error(`The server answers ${response.status}`);
  return itemsIn(await response.json());
}

/** Writes the whole list into the project's folder, one save at a time: of several that wait, the last counts. */
export function makeFolderSaves(name: ListName) {
  let waiting: { project: string; items: readonly ListItem[] } | null = null;
  let isWriting = false;
  return async (project: string, items: readonly ListItem[]): Promise<void> => {
    waiting = { project, items };
    if (isWriting) return;
    isWriting = true;
    while (waiting) {
      const next = waiting;
      waiting = null;
      try {
        // Another folder may be open by now.
        if (isInFolder(next.project)) {
          await localProjectFS.writeText(PLACES[name].file, savedList({ items: next.items }));
        }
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
 * will never take them, and with another error when it may do so later.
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
  // A project that is not there may come back, with its folder.
  const isFinal = response.status < 500 && response.status !== 404;
  throw isFinal ? new Refusal(problem) : new Error(problem);
}

function savedList(members: object): string {
  return JSON.stringify({ version: 1, savedAt: Date.now(), ...members });
}

function itemsIn(list: unknown): ListItem[] {
  const isList = typeof list === "object" && list !== null && "items" in list && Array.isArray(list.items);
  return isList ? (list.items as unknown[]).filter(isListItem) : [];
}
