/*
 * Renames where it can. Between disks it copies under an unfinished name, renames that into place
 * and only then removes the source, so a copy that fails leaves the original whole.
 */
import { cp, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { rename } from "../../projects/rename.ts";
import { unfinishedIn } from "../../projects/unfinished.ts";

/** Moves a file or a whole folder, also to another disk. */
export async function moveEntry(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if (!(error instanceof Error && "code" in error && error.code === "EXDEV")) throw error;
    await copyWhole(from, to);
    await rm(from, { recursive: true });
  }
}

async function copyWhole(from: string, to: string): Promise<void> {
  // Beside the target, so that the last rename stays on one disk.
  const copy = unfinishedIn(dirname(to));
  try {
    await cp(from, copy, { recursive: true, preserveTimestamps: true });
    await rename(copy, to);
  } finally {
    // After a successful rename nothing is left under this name, and `force` keeps that from being
    // an error.
    await rm(copy, { recursive: true, force: true });
  }
}
