import { join } from "node:path";
import { isProjectName } from "../../../common/projectName.ts";
import { listFolder } from "../../projects/listFolder.ts";
import type { ProjectFolders } from "../../projects/projectPaths.ts";
import { readObjectFile } from "../requests/objectFile.ts";

/** The names of the projects in a folder: every folder that holds preferences, a score or pages. */
export async function listProjectsIn(folder: string): Promise<string[]> {
  const names = ((await listFolder(folder))?.folders ?? []).filter(isProjectName);
  const contents = await Promise.all(names.map((name) => listFolder(join(folder, name)).catch(() => null)));
  return names.filter((_, at) => {
    const { folders = [], files = [] } = contents[at] ?? {};
    return folders.includes("pages") || files.includes("preferences.json") || files.some(isScoreFile);
  });
}

/** The user's projects, then the demos. A project of the user hides the demo of the same name. */
export async function listProjects({ userDir, demosDir }: ProjectFolders): Promise<string[]> {
  const [own, demos] = await Promise.all([listProjectsIn(userDir), listProjectsIn(demosDir)]);
  return [...new Set([...own, ...demos])];
}

export interface DescribedProject {
  readonly name: string;
  readonly title?: string;
  readonly category?: string;
}

/** What the menus show of a project, from its preferences. */
export async function describeProject(name: string, preferencesFile: string): Promise<DescribedProject> {
  const preferences = await readObjectFile(preferencesFile).catch(() => undefined);
  const text = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined);
  return { name, title: text(preferences?.projectTitle), category: text(preferences?.demoCategory) };
}

export function isScoreFile(name: string): boolean {
  return name.startsWith("score") && name.endsWith(".svg");
}
