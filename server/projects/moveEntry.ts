import { cp, readdir, rm, stat, utimes } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "./rename.ts";
import { unfinishedIn } from "./unfinished.ts";

/** Moves a file or a whole folder, also to another disk. */
export async function moveEntry(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if (!(error instanceof Error && "code" in error && error.code === "EXDEV")) throw error;
    await copyEntry(from, to);
    await rm(from, { recursive: true });
  }
}

/** Copies a file or folder, whole or not at all. What knows files by their size and time finds the same ones. */
export async function copyEntry(from: string, to: string): Promise<void> {
  const copy = unfinishedIn(dirname(to));
  try {
    await cp(from, copy, { recursive: true });
    await keepTimes(from, copy);
    await rename(copy, to);
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

/** Gives a copy its original's times. Systems round them: in the middle of a millisecond, it stays the same one. */
async function keepTimes(from: string, copy: string): Promise<void> {
  const { mtimeMs } = await stat(from);
  const names = await readdir(copy).catch(() => []);
  for (const name of names) await keepTimes(join(from, name), join(copy, name));
  const seconds = (Math.floor(mtimeMs) + 0.5) / 1000;
  await utimes(copy, seconds, seconds);
}
