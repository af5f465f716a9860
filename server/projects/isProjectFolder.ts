import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { PREFERENCES } from "../../common/preferences/rows.ts";
import { isObject } from "../jsonObject.ts";
import { listFolder } from "./listFolder.ts";

/**
 * Whether a folder is a project, by what only a project holds: a score, be it a former state alone, a page or its
 * preferences. Any folder of the disk may be chosen to keep the projects in, and whatever else lies there is nobody's
 * business in the room.
 */
export async function isProjectFolder(folder: string): Promise<boolean> {
  if (await isFile(join(folder, "score.svg"))) return true;
  const { folders, files } = await contentsOf(folder);
  if (files.some(isScoreFile)) return true;
  for (const name of ["pages", "versions"])
    if (folders.includes(name) && (await contentsOf(join(folder, name))).files.some(isDrawing)) return true;
  return holdsPreferences(join(folder, "preferences.json"));
}

export function isScoreFile(name: string): boolean {
  return name.startsWith("score") && name.endsWith(".svg");
}

const isDrawing = (name: string) => /\.svgz?$/i.test(name);

function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (status) => status.isFile(),
    () => false,
  );
}

async function contentsOf(folder: string) {
  return (await listFolder(folder).catch(() => null)) ?? { folders: [], files: [] };
}

/** Whether the file holds preferences of a project: other programs have one of this name, too. */
async function holdsPreferences(file: string): Promise<boolean> {
  try {
    const preferences: unknown = JSON.parse(await readFile(file, "utf8"));
    return isObject(preferences) && Object.keys(preferences).some((name) => Object.hasOwn(PREFERENCES, name));
  } catch {
    return false;
  }
}
