import { publish, publishState } from "../core/pageGlobals.ts";
import { announce, makePageEvent } from "../core/windowEvents.ts";
import { project as openProject } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { fileAt, filesIn, writeFileAt } from "./folderFiles.ts";
import { forgetFolder, recallFolder, rememberFolder } from "./folderHandleStore.ts";
import { sendProjectFile } from "./sendProjectFile.ts";
import { textOf } from "./textOf.ts";

/**
 * A project may be read from and saved to a folder on the performer's own machine in place of the server. One
 * folder is open at a time; code that touches project files first asks `isActiveForProject`.
 */
declare global {
  interface FileSystemHandle {
    queryPermission?(wish: { mode: "readwrite" }): Promise<PermissionState>;
    requestPermission?(wish: { mode: "readwrite" }): Promise<PermissionState>;
  }
  interface Window {
    showDirectoryPicker?(wish: { mode: "readwrite" }): Promise<FileSystemDirectoryHandle>;
  }
}

/** Asks the browser to let the page write as well: else every note that a performer makes would be lost. */
const TO_EDIT = { mode: "readwrite" } as const;

const SEED_FILES = ["score.svg", "audio-objects.json", "annotations.json", "preferences.json"];
const SEED_DIRS = ["audio", "pages", "texts", "video", "extensions"];
/** The files that the server keeps whole, and where it takes them. */
const SERVER_PUSH_MAP: readonly (readonly [file: string, route: string])[] = [
  ["annotations.json", "/api/annotations/"],
  ["audio-objects.json", "/api/audio-objects/"],
  ["preferences.json", "/save-preferences/"],
];

let folder: FileSystemDirectoryHandle | null = null;
/** A remembered folder that the browser opens only after a click. */
let pending: FileSystemDirectoryHandle | null = null;
let watcher: ReturnType<typeof setInterval> | undefined;
/** Addresses under which the page shows files of the folder. */
const addresses = new Set<string>();

/** Tells what has become of the folder. */
export const localFolderEvents = {
  unsupported: makePageEvent("localfs:unsupported"),
  pendingPermission: makePageEvent("localfs:pendingpermission"),
  /** Another program has saved the drawing. */
  scoreChanged: makePageEvent<{ readonly file: string }>("localfs:scorechanged"),
};

const isActive = (): boolean => folder !== null;
const getFolderName = (): string | null => folder?.name ?? null;
const isActiveForProject = (project: string): boolean => folderOf(project) !== null;

/** The project on this page, and the folder that it was opened from; null for one of the server. */
let home: { readonly project: string; readonly folder: FileSystemDirectoryHandle | null } | null = null;

/** The project's folder, if it is the open one. What holds it can write there also when another has been opened. */
export function folderOf(project: string): FileSystemDirectoryHandle | null {
  // A script can open a folder that only has the name of the project on this page. Neither gets what is the other's.
  const isNamesake = home?.project === project && home.folder !== folder;
  return folder?.name === project && !isNamesake ? folder : null;
}

/** Notes where the project lies that opens next: in the folder of its name, if that is open. */
export function findHome(project: string): void {
  home = { project, folder: folder?.name === project ? folder : null };
}

onProject("opening", () => findHome(openProject.currentProject ?? ""));

const getFile = async (path: string): Promise<File> => fileAt(opened(), path);
const readText = async (path: string): Promise<string> => textOf(await getFile(path));
const readJSON = async (path: string): Promise<unknown> => JSON.parse(await readText(path));
const readArrayBuffer = async (path: string): Promise<ArrayBuffer> => (await getFile(path)).arrayBuffer();
const writeText = async (path: string, text: string): Promise<void> => writeFileAt(opened(), path, text);
const writeBytes = async (path: string, bytes: Uint8Array<ArrayBuffer>): Promise<void> =>
  writeFileAt(opened(), path, bytes);

/** An address at which the page can show the file, for as long as the folder is open. */
async function addressOf(path: string): Promise<string> {
  const address = URL.createObjectURL(await fileAt(opened(), path));
  addresses.add(address);
  return address;
}

async function hasFile(path: string): Promise<boolean> {
  const from = opened();
  try {
    await fileAt(from, path);
    return true;
  } catch {
    return false;
  }
}

async function openLocalFolder(): Promise<boolean> {
  if (!window.showDirectoryPicker) {
    localFolderEvents.unsupported.tell();
    return false;
  }
  try {
    const chosen = await window.showDirectoryPicker(TO_EDIT);
    await rememberFolder(chosen).catch((error) =>
      console.warn("[localFS] The folder will be forgotten:", error),
    );
    use(chosen);
    return true;
  } catch (error) {
    const isCancelled = error instanceof DOMException && error.name === "AbortError";
    if (!isCancelled) console.error("[localFS] openLocalFolder:", error);
    return false;
  }
}

/** Opens the folder of an earlier visit when the browser still allows it without asking. */
async function tryRestoreFolder(): Promise<boolean> {
  const remembered = await recallFolder();
  const permission = await remembered?.queryPermission?.(TO_EDIT).catch(() => "denied" as const);
  if (!remembered || permission === "denied" || !permission) return false;
  if (permission === "granted") {
    use(remembered);
    return true;
  }
  pending = remembered;
  localFolderEvents.pendingPermission.tell();
  return false;
}

async function resumeAfterGesture(): Promise<boolean> {
  const permission = await pending?.requestPermission?.(TO_EDIT).catch(() => "denied" as const);
  if (!pending || permission !== "granted") return false;
  use(pending);
  pending = null;
  return true;
}

function close(): void {
  stopWatcher();
  folder = null;
  for (const address of addresses) URL.revokeObjectURL(address);
  addresses.clear();
  void forgetFolder();
  announceChange();
}

/** Announces each save of the file by another program. */
function startWatcher(path = "score.svg", interval = 1500): void {
  stopWatcher();
  let lastModified: number | undefined;
  const look = async () => {
    if (!folder) return stopWatcher();
    try {
      const file = await fileAt(folder, path);
      const isSaved = lastModified !== undefined && lastModified !== file.lastModified;
      lastModified = file.lastModified;
      if (isSaved) localFolderEvents.scoreChanged.tell({ file: path });
    } catch {
      // The editor is just writing it; the next look finds it.
    }
  };
  watcher = setInterval(() => void look(), interval);
}

function stopWatcher(): void {
  clearInterval(watcher);
}

/** Fills the open folder from a project of the server. */
async function seedFromServer(project: string, extra: readonly string[] = []): Promise<void> {
  const target = opened();
  let count = 0;
  for (const name of [...SEED_FILES, ...extra]) {
    try {
      const path = name.split("/").map(encodeURIComponent).join("/");
      const response = await fetch(`scores/${encodeURIComponent(project)}/${path}`);
      if (!response.ok) continue;
      await writeFileAt(target, name, await response.blob());
      count += 1;
    } catch (error) {
      console.warn(`[localFS] Could not seed ${name}:`, error);
    }
  }
  await Promise.allSettled(SEED_DIRS.map((name) => target.getDirectoryHandle(name, { create: true })));
  console.log(
    `[localFS] Seeded ${count} file(s) + ${SEED_DIRS.length} dirs from server project "${project}" into "${target.name}"`,
  );
}

/** Uploads the whole folder as a project of the server, new or there already. */
async function publishToServer(project: string): Promise<{ ok: true; uploaded: number; skipped: number }> {
  const source = opened();
  await createProject(project);
  let [uploaded, skipped] = [0, 0];
  for await (const { path, handle } of filesIn(source)) {
    // What systems and editors leave lying about is no part of the project.
    const isLeftover = handle.name.startsWith(".") || handle.name.endsWith("~") || /(^|\/)\.git\//.test(path);
    if (isLeftover) {
      skipped += 1;
      continue;
    }
    try {
      await sendProjectFile(project, path, await handle.getFile());
      uploaded += 1;
    } catch (error) {
      console.warn(`[localFS] publish skipped ${path}:`, error);
      skipped += 1;
    }
  }
  console.log(`[localFS] Published "${project}": ${uploaded} uploaded, ${skipped} skipped`);
  return { ok: true, uploaded, skipped };
}

async function createProject(name: string): Promise<void> {
  const response = await fetch("/api/project/new", {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ name }),
  });
  const answer: { ok?: boolean; error?: string } = await response.json().catch(() => ({}));
  if (answer.ok || answer.error === "Project already exists") return;
  throw new Error(answer.error || "Failed to create project on server");
}

/** Sends what performers added to the server's project of that name. */
async function pushToServer(project: string): Promise<void> {
  if (!folder) return;
  let count = 0;
  for (const [file, route] of SERVER_PUSH_MAP) {
    try {
      const response = await fetch(route + encodeURIComponent(project), {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: await readText(file),
      });
      if (response.ok) count += 1;
    } catch {
      // A folder need not hold every file.
    }
  }
  console.log(`[localFS] Pushed ${count} JSON file(s) to server project "${project}"`);
}

function opened(): FileSystemDirectoryHandle {
  if (!folder) throw new Error("No local folder open");
  return folder;
}

function use(next: FileSystemDirectoryHandle): void {
  folder = next;
  announceChange();
}

function announceChange(): void {
  announce("localfs:change", { active: isActive(), name: getFolderName() });
}

export const localProjectFS = {
  isActive,
  getFolderName,
  isActiveForProject,
  readText,
  readJSON,
  readArrayBuffer,
  getFile,
  addressOf,
  hasFile,
  writeText,
  writeBytes,
  openLocalFolder,
  seedFromServer,
  tryRestoreFolder,
  resumeAfterGesture,
  close,
  startWatcher,
  stopWatcher,
  publishToServer,
  pushToServer,
};

publish({ localProjectFS });
publishState<{ _localFSPendingHandle: FileSystemDirectoryHandle | null }>({
  _localFSPendingHandle: { get: () => pending },
});
