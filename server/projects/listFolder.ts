import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";

export interface FolderListing {
  readonly folders: readonly string[];
  readonly files: readonly string[];
}

/** The names in a folder in character-code order, without hidden ones and dead links. Null when there is no such folder. */
export async function listFolder(path: string): Promise<FolderListing | null> {
  const entries = await readdir(path, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT" || error.code === "ENOTDIR") return null;
    throw error;
  });
  if (!entries) return null;
  const folders: string[] = [];
  const files: string[] = [];
  for (const entry of entries) {
    if (entry.name.startsWith(".")) continue;
    const kind = entry.isSymbolicLink() ? await stat(join(path, entry.name)).catch(() => null) : entry;
    if (kind?.isDirectory()) folders.push(entry.name);
    else if (kind?.isFile()) files.push(entry.name);
  }
  return { folders: folders.sort(), files: files.sort() };
}
