import { createReadStream } from "node:fs";
import { mkdir, readFile } from "node:fs/promises";
import { dirname, extname, isAbsolute, join, relative } from "node:path";
import { isThere } from "./isThere.ts";
import { isInside, type ProjectPaths } from "./projectPaths.ts";
import { replaceFile } from "./replaceFile.ts";
import { isSameFile, makeWayFor } from "./uploadedOver.ts";

/**
 * Keeps a copy of an audio file, with what is known about it, in the hidden folder ".backup". The path is relative to the
 * project's folder "audio". False when there was nothing to copy or it failed.
 */
export async function backupAudioFile(
  { resolveProjectFile }: ProjectPaths,
  project: string,
  relativePath: string,
  metadata: object = {},
): Promise<boolean> {
  const audio = await resolveProjectFile(project, "audio");
  try {
    const source = join(audio, relativePath);
    if (isAbsolute(relativePath) || source === audio || !isInside(audio, source)) return false;
    if (!(await isThere(await resolveProjectFile(project, "audio", relativePath)))) return false;
    const copy = join(audio, ".backup", relative(audio, source));
    await mkdir(dirname(copy), { recursive: true });
    if (!(await isSameFile(source, copy))) await makeWayFor(copy);
    await replaceFile(copy, createReadStream(source));
    const record = { ...metadata, originalPath: relativePath, backedUpAt: new Date().toISOString() };
    await replaceFile(await metadataFile(copy, relativePath), JSON.stringify(record, null, 2));
    console.log(`[BACKUP] Audio backed up: ${relativePath}`);
    return true;
  } catch (error) {
    console.error(`[BACKUP] Failed to backup audio: ${error instanceof Error ? error.message : error}`);
    return false;
  }
}

/** "kick.metadata.json" for "kick.wav", unless that tells of another file, such as "kick.flac". */
async function metadataFile(copy: string, relativePath: string): Promise<string> {
  const usual = `${copy.slice(0, copy.length - extname(copy).length)}.metadata.json`;
  const owner = await readFile(usual, "utf8")
    .then((text) => JSON.parse(text).originalPath)
    .catch(() => relativePath);
  return owner === relativePath ? usual : `${copy}.metadata.json`;
}
