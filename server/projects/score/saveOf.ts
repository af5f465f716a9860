import { stat } from "node:fs/promises";

/** Tells one save of a file from the next. */
export async function saveOf(path: string): Promise<string> {
  const { ino, size, mtimeMs } = await stat(path);
  return `${ino} ${size} ${mtimeMs}`;
}
