import { project, projectPath } from "../state/project.ts";
import { localProjectFS } from "./localProjectFS.ts";

/** A project that the server holds too is read from there: that copy is the one everybody else sees. */
export async function preferServedCopy(name: string): Promise<void> {
  if (!localProjectFS.isActiveForProject(name)) return;
  const score = `/scores/${encodeURIComponent(name)}/score.svg`;
  const isServed = await fetch(score, { method: "HEAD" }).then(
    ({ ok }) => ok,
    () => false,
  );
  if (!isServed) return;
  console.warn(`[localFS] "${name}" is on the server: the local folder is closed`);
  localProjectFS.close();
}

/** A text file of the open project, from the folder on this machine when the project is open there. */
export async function readProjectFile(file: string): Promise<string> {
  if (localProjectFS.isActiveForProject(project.currentProject ?? "")) {
    try {
      return await localProjectFS.readText(file);
    } catch (error) {
      console.warn(`[localFS] Could not read local ${file}, falling back to server:`, error);
    }
  }
  const path = projectPath("") + encodeURIComponent(file);
  const response = await fetch(path);
  if (!response.ok) throw new Error(`Failed to load ${path}`);
  return response.text();
}
