import { localProjectFS } from "../../files/localProjectFS.ts";
import { versionOf } from "../../files/projectFiles.ts";
import { project, projectPath } from "../../state/project.ts";

/** A sound as it lies in its folder: small, and kept by the browser outside the page's memory. */
export interface SoundFile {
  readonly file: Blob;
  /** Where on the server it came from, and which save of it; null for one of a folder on this machine. */
  readonly address: string | null;
  readonly version: string | null;
}

/** False for a name that leads out of the folder. It may come from another performer's page. */
export function isInAudioFolder(filename: string): boolean {
  return !filename.split(/[/\\]/).includes("..");
}

/** Null when the project is not open from a folder on this machine, or has no such file there. */
export async function readOwnFile(filename: string): Promise<SoundFile | null> {
  if (!localProjectFS.isActiveForProject(project.currentProject ?? "")) return null;
  const bytes = await localProjectFS.readArrayBuffer(`audio/${filename}`).catch(() => null);
  return bytes && { file: new Blob([bytes]), address: null, version: null };
}

export async function fetchSoundFile(filename: string): Promise<SoundFile> {
  const path = filename.split("/").map(encodeURIComponent).join("/");
  let status = 0;
  for (const folder of [projectPath("audio"), "/ext-audio/", "shared/audio/"]) {
    const address = folder + path;
    const response = await fetch(address, { cache: "no-cache" });
    if (response.ok) return { file: await response.blob(), address, version: versionOf(response) };
    status = response.status;
  }
  throw new Error(`[audio] Failed to fetch ${filename}: ${status}`);
}
