import { project, projectPath } from "../state/project.ts";
import { findHome, localProjectFS } from "./localProjectFS.ts";
import { savedAt } from "./savedAt.ts";
import { textOf } from "./textOf.ts";

export interface ProjectFile {
  readonly text: string;
  /** Which save of the file this is; null when it comes from a folder on this machine. */
  readonly version: string | null;
  /** When that was, in ms since the epoch. */
  readonly saved?: number | undefined;
}

/** Has a project read from the server if that holds it, too: everybody else sees that copy. */
export async function preferServedCopy(name: string): Promise<void> {
  if (localProjectFS.getFolderName() !== name) return;
  const score = `/scores/${encodeURIComponent(name)}/score.svg`;
  const isServed = await fetch(score, { method: "HEAD" }).then(
    ({ ok }) => ok,
    () => false,
  );
  if (!isServed) return findHome(name);
  console.warn(`[localFS] "${name}" is on the server: the local folder is closed`);
  localProjectFS.close();
}

/** A text file of the open project, by its path in there, from the folder on this machine when the project is open there. */
export async function readProjectFile(file: string): Promise<ProjectFile> {
  if (isOpenHere()) {
    try {
      return { text: await localProjectFS.readText(file), version: null };
    } catch (error) {
      console.warn(`[localFS] Could not read local ${file}, falling back to server:`, error);
    }
  }
  const path = servedAddress(file);
  const response = await fetch(path);
  if (!response.ok) throw new Error(`Failed to load ${path}`);
  return { text: await textOf(response), version: versionOf(response), saved: savedAt(response) };
}

function servedAddress(file: string): string {
  return projectPath("") + file.split("/").map(encodeURIComponent).join("/");
}

/** Where the file of the open project can be read as it is now, also by another thread. */
export async function addressOfFile(file: string): Promise<string> {
  return new URL(await reachFile(servedAddress(file)), document.baseURI).href;
}

/** The file's address, when it lies in the open project's folder on this machine: one that shows it from there. */
export async function reachFile(address: string): Promise<string> {
  const folder = new URL(projectPath(""), document.baseURI).href;
  const { href } = new URL(address, document.baseURI);
  if (!isOpenHere() || !href.startsWith(folder)) return address;
  return localProjectFS.addressOf(decodeURIComponent(href.slice(folder.length))).catch(() => address);
}

function isOpenHere(): boolean {
  return localProjectFS.isActiveForProject(project.currentProject ?? "");
}

/** Tells one save of a file from the next, also within one second; null when the server does not say. */
export function versionOf({ ok, headers }: Response): string | null {
  const modified = headers.get("Last-Modified");
  return ok && modified ? `${modified} ${headers.get("ETag") ?? ""}` : null;
}
