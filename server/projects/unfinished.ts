/** What is still being written lies under a hidden name beside its place, and takes that place once it is whole. */
import { randomBytes } from "node:crypto";
import { lstat, readdir, rm } from "node:fs/promises";
import { join } from "node:path";

const NAME = /^\.velmora-[\da-f]{12}\.tmp$/;
/** Longer than any upload takes: another server may be writing in the same folder. */
const LEFT_BEHIND_MS = 24 * 60 * 60 * 1000;

/** A hidden path in this folder that nobody else uses. */
export function unfinishedIn(folder: string): string {
  return join(folder, `.velmora-${randomBytes(6).toString("hex")}.tmp`);
}

/** Removes what servers that were killed have left in a folder and in all folders below. */
export async function sweepUnfinished(folder: string): Promise<void> {
  for (const below of await sweepFolder(folder)) await sweepUnfinished(below);
}

/** Removes unfinished files from this folder alone. Answers the folders in it. */
export async function sweepFolder(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  for (const { name } of entries.filter((entry) => NAME.test(entry.name))) {
    const path = join(folder, name);
    const status = await lstat(path).catch(() => null);
    if (!status || Date.now() - status.mtimeMs < LEFT_BEHIND_MS) continue;
    await rm(path, { recursive: true, force: true }).catch(() => {});
  }
  return entries
    .filter((entry) => entry.isDirectory() && !NAME.test(entry.name))
    .map(({ name }) => join(folder, name));
}
