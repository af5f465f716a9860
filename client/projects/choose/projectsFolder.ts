import { askServer } from "../../core/askServer.ts";
import { publishFields } from "../../core/pageGlobals.ts";

/** Where the server keeps its users' projects, once this page has heard it. */
export const projectsFolder: { _userProjectsDir: string | undefined } = { _userProjectsDir: undefined };

publishFields(projectsFolder, "_userProjectsDir");

/** The folder's path on the server's machine; undefined when the server does not tell. */
export async function findProjectsFolder(): Promise<string | undefined> {
  if (!projectsFolder._userProjectsDir) {
    try {
      const answer = await askServer<{ userProjectsDir?: string }>("/api/migratable-projects");
      projectsFolder._userProjectsDir = answer.userProjectsDir;
    } catch (error) {
      console.warn("[projects] the projects folder is not known:", error);
    }
  }
  return projectsFolder._userProjectsDir;
}

/** What to say while the folder is not there, as on an unplugged disk; empty while it is. */
export async function whyNoProjects(): Promise<string> {
  const config = await askServer<{ projectsDir: string; isAway?: boolean }>("/api/server-config").catch(
    () => undefined,
  );
  if (!config?.isAway) return "";
  return `The projects folder is not there: ${config.projectsDir}. Your pieces are back as soon as its disk is plugged in.`;
}
