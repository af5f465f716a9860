import { join } from "node:path";
import { isProjectName } from "../../../common/projectName.ts";
import { isProjectFolder } from "../../projects/isProjectFolder.ts";
import { listFolder } from "../../projects/listFolder.ts";
import type { ProjectFolders } from "../../projects/projectsFolder.ts";
import { readObjectFile } from "../requests/objectFile.ts";

export async function listProjectsIn(folder: string): Promise<string[]> {
  const names = ((await listFolder(folder))?.folders ?? []).filter(isProjectName);
  const areProjects = await Promise.all(names.map((name) => isProjectFolder(join(folder, name))));
  return names.filter((_, at) => areProjects[at]);
}

/** The user's projects, then the demos that none of them hides by its name. None where the system lets nobody look. */
export async function listProjects({ userDir, demosDir }: ProjectFolders): Promise<string[]> {
  const list = (folder: string) =>
    listProjectsIn(folder).catch((error: Error) => {
      const hint = process.platform === "darwin" ? " Allow it in System Settings, Files & Folders." : "";
      console.error(`[projects] The folder ${folder} cannot be read: ${error.message}.${hint}`);
      return [];
    });
  const [own, demos] = await Promise.all([list(userDir), list(demosDir)]);
  return [...new Set([...own, ...demos])];
}

/** Characters. */
const MOST_TOLD = 1000;

export interface DescribedProject {
  readonly name: string;
  readonly title?: string;
  /** What it is about, in a line. */
  readonly description?: string;
  readonly category?: string;
}

/** What the menus show of a project, from its preferences. */
export async function describeProject(name: string, preferencesFile: string): Promise<DescribedProject> {
  const preferences = await readObjectFile(preferencesFile).catch(() => undefined);
  // Every menu has them all.
  const text = (value: unknown) =>
    typeof value === "string" && value !== "" ? value.slice(0, MOST_TOLD) : undefined;
  return {
    name,
    title: text(preferences?.projectTitle),
    description: text(preferences?.projectDescription),
    category: text(preferences?.demoCategory),
  };
}
