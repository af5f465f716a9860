import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/** The program's own folder: the nearest one above this file, built or not, that says its version. */
export const appFolder = findUpward(dirname(fileURLToPath(import.meta.url)));

export function appVersion(folder = appFolder): string | undefined {
  try {
    return readFileSync(join(folder, "VERSION"), "utf8").trim();
  } catch {
    return undefined;
  }
}

function findUpward(folder: string): string {
  if (existsSync(join(folder, "VERSION")) || dirname(folder) === folder) return folder;
  return findUpward(dirname(folder));
}
