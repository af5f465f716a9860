import { extname, posix } from "node:path";
import { pathElements, RefusedPath } from "../../projects/projectPaths.ts";

const endings = new Set([".wav", ".mp3", ".ogg", ".webm", ".aac", ".flac", ".aiff", ".aif", ".m4a"]);

export function isAudioFile(name: string): boolean {
  return endings.has(extname(name).toLowerCase());
}

const byName = new Intl.Collator("en", { numeric: true });

/** "take 2" before "take 10". */
export function inNaturalOrder(names: readonly string[]): string[] {
  return [...names].sort(byName.compare);
}

/**
 * A path inside a project's audio folder, as people and editors write it: "/" at either end means nothing,
 * "" is the folder itself. The trash and the backups are not reached by it.
 */
export function audioPath(text: unknown): string {
  if (typeof text !== "string") throw new RefusedPath("The path is missing.");
  const path = text.trim().replace(/^\/+|\/+$/g, "");
  if (path === "") return "";
  const elements = pathElements(path);
  if (elements.some((name) => name.startsWith("."))) throw new RefusedPath(`"${path}" is hidden.`);
  return elements.join("/");
}

/** The name itself, or "name-2.wav", "name-3.wav" … when it is taken. */
export async function freeName(name: string, isTaken: (name: string) => Promise<boolean>): Promise<string> {
  const { name: stem, ext } = posix.parse(name);
  let free = name;
  for (let count = 2; await isTaken(free); count++) free = `${stem}-${count}${ext}`;
  return free;
}
