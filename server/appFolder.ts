import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/** The program's own folder: the nearest one above this file, built or not, that says its version. */
export const appFolder = findUpward(dirname(fileURLToPath(import.meta.url)));

/** The version of the build: an update may be here already that does not run yet, or cannot be built. */
export function appVersion(folder = appFolder): string | undefined {
  const file = ["dist/built-version", "VERSION"].map((name) => join(folder, name)).find(existsSync);
  return file && readFileSync(file, "utf8").trim();
}

function findUpward(folder: string): string {
  if (existsSync(join(folder, "VERSION")) || dirname(folder) === folder) return folder;
  return findUpward(dirname(folder));
}
