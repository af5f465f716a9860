import { randomBytes } from "node:crypto";
import { open, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";

export type FileContent = string | Uint8Array | AsyncIterable<string | Uint8Array>;

/**
 * Writes a whole file, or leaves the old one as it was: the text goes to a hidden name beside it, reaches the
 * disk, and then takes the name. A symbolic link stays one; the file it names is replaced. Returns the new
 * file's modification time in milliseconds, with their fraction.
 */
export async function replaceFile(path: string, content: FileContent): Promise<number> {
  const target = await realpath(path).catch(() => path);
  const mode = await stat(target).then(
    (status) => status.mode,
    () => 0o666,
  );
  const temporary = join(dirname(target), `.velmora-${randomBytes(6).toString("hex")}.tmp`);
  try {
    const file = await open(temporary, "wx", mode);
    let modified: number;
    try {
      await writeFile(file, content);
      await file.sync();
      modified = (await file.stat()).mtimeMs;
    } finally {
      await file.close();
    }
    await rename(temporary, target);
    return modified;
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/** The same for a file that must be new: fails with the system's "EEXIST" when the name is taken. */
export async function createFile(path: string, content: FileContent): Promise<void> {
  await (await open(path, "wx")).close();
  try {
    await replaceFile(path, content);
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}
