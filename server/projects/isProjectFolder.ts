import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { PREFERENCES } from "../../common/preferences/rows.ts";
import { isObject } from "../jsonObject.ts";
import { listFolder } from "./listFolder.ts";

/**
 * Whether a folder is a project, by what only a project holds: a score, a page or its preferences. Any folder of the
 * disk may be chosen to keep the projects in, and whatever else lies there is nobody's business in the room.
 */
export async function isProjectFolder(folder: string): Promise<boolean> {
  if (await isFile(join(folder, "score.svg"))) return true;
  const { folders, files } = await contentsOf(folder);
  if (files.some(isScoreFile)) return true;
  const pages = folders.includes("pages") ? (await contentsOf(join(folder, "pages"))).files : [];
  return pages.some((name) => /\.svg$/i.test(name)) || holdsPreferences(join(folder, "preferences.json"));
}

export function isScoreFile(name: string): boolean {
  return name.startsWith("score") && name.endsWith(".svg");
}

function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (status) => status.isFile(),
    () => false,
  );
}

async function contentsOf(folder: string) {
  return (await listFolder(folder).catch(() => null)) ?? { folders: [], files: [] };
}

/** Other programs have a file of this name, too. */
async function holdsPreferences(file: string): Promise<boolean> {
  try {
    const preferences: unknown = JSON.parse(await readFile(file, "utf8"));
    return isObject(preferences) && Object.keys(preferences).some((name) => Object.hasOwn(PREFERENCES, name));
  } catch {
    return false;
  }
}
