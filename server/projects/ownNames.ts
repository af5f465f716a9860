/** The files and folders that the server itself writes in a project. Another thing by such a name would stop all saving there. */
import { ADDED, DRAWING, IN_ONE_GO } from "../limits.ts";
import { RefusedPath } from "./projectPaths.ts";

/** Each with the bytes that the server can read of it. */
const FILES: Readonly<Record<string, number>> = {
  "score.svg": DRAWING.largest,
  "preferences.json": IN_ONE_GO.bytes,
  "ui-state.json": IN_ONE_GO.bytes,
  "controlxy-presets.json": IN_ONE_GO.bytes,
  "drag-positions.json": IN_ONE_GO.bytes,
  "notation-cues.json": IN_ONE_GO.bytes,
  "notation-cues.deleted.json": IN_ONE_GO.bytes,
  "annotations.json": 2 * ADDED.list,
  "annotations.deleted.json": 2 * ADDED.list,
  "audio-objects.json": 2 * ADDED.list,
  "audio-objects.deleted.json": 2 * ADDED.list,
};

const FOLDERS = ["audio", "audio/.backup", "audio/.trash", "pages", "replaced", "versions"];

/** Throws when no file from a guest can lie at this path of a project, or none of so many bytes. */
export function refuseOwnNames(path: string, size: number): void {
  // Many disks ignore the case of letters.
  const plain = path.toLowerCase();
  if (FOLDERS.includes(plain)) throw new RefusedPath(`"${path}" is a folder of every project, and no file.`);
  for (const [file, most] of Object.entries(FILES)) {
    if (plain.startsWith(`${file}/`)) throw new RefusedPath(`"${file}" is a file, and can hold no others.`);
    if (plain === file && size > most) throw new RefusedPath(`"${path}" is too large for the server.`);
  }
}
