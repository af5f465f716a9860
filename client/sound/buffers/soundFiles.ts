import type { ReadableFile } from "../../../common/audio/wave.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { versionOf } from "../../files/projectFiles.ts";
import { project, projectPath } from "../../state/project.ts";
import { advanceTask } from "../../ui/loadOverlay.ts";
import type { PieceSource } from "./pieces.ts";
import { fetchPart, type Part, ServedFile } from "./servedFile.ts";
import { SoundFault } from "./soundFault.ts";
import { readTape } from "./tape.ts";

/** A sound as it lies in its folder. The browser keeps it outside the page's memory; of a long one, the server does. */
export interface SoundFile {
  readonly file: ReadableFile;
  /** How it is read in pieces, if it is long. */
  readonly source: PieceSource | null;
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
  const file = await localProjectFS.getFile(`audio/${filename}`).catch(() => null);
  return file && { file, source: await readTape(filename, file), address: null, version: null };
}

export async function fetchSoundFile(filename: string): Promise<SoundFile> {
  const path = filename.split("/").map(encodeURIComponent).join("/");
  let status = 0;
  for (const folder of [projectPath("audio"), "/ext-audio/", "shared/audio/"]) {
    const address = folder + path;
    const first = await fetchPart(address, 0);
    if (first.response.ok) return receive(filename, address, first);
    status = first.response.status;
  }
  const message = `[audio] Failed to fetch ${filename}: ${status}`;
  throw status === 404 ? new SoundFault("missing", message) : new Error(message);
}

/** What stands for the file while a project loads. */
export const taskOf = (filename: string): string => `audio:${filename}`;

async function receive(filename: string, address: string, first: Part): Promise<SoundFile> {
  const { response, bytes } = first;
  const size = Number(/\d+$/.exec(response.headers.get("Content-Range") ?? "")?.[0] ?? 0);
  if (size > bytes.size) {
    const file = new ServedFile(address, size, first);
    const source = await readTape(filename, file);
    if (source) return { file, source, address, version: versionOf(response) };
  }
  const keep = async (file: Blob, answer: Response) => ({
    file,
    source: await readTape(filename, file),
    address,
    version: versionOf(answer),
  });
  const parts = [bytes];
  for (let received = bytes.size; received < size; received += parts.at(-1)!.size) {
    advanceTask(taskOf(filename), received / size);
    const next = await fetchPart(address, received, response.headers.get("ETag"));
    // Whole: it has been written again meanwhile.
    if (next.response.status === 200) return keep(next.bytes, next.response);
    if (!next.response.ok || next.bytes.size === 0) throw new Error(`[audio] ${filename} broke off`);
    parts.push(next.bytes);
  }
  return keep(new Blob(parts), response);
}
