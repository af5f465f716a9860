import { readdir } from "node:fs/promises";
import { join } from "node:path";

const isProjectFile = (name: string) =>
  name === "preferences.json" || name === "pages" || /^score.*\.svg$/.test(name);

/** The projects in a folder, by name: every folder that holds preferences, a score or pages. */
export async function listProjectsIn(folder: string): Promise<string[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => !name.startsWith(".")).sort();
  const contents = await Promise.all(names.map((name) => readdir(join(folder, name)).catch(() => [])));
  return names.filter((_, at) => contents[at]?.some(isProjectFile));
}
