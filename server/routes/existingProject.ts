import { assertSafeProjectName, type ProjectPaths } from "../projects/projectPaths.ts";
import { Refusal } from "./makeHttp.ts";

/** The name of a project that exists. Nothing is ever written for one that does not. */
export function existingProject(paths: ProjectPaths, name: unknown): string {
  assertSafeProjectName(name);
  if (paths.findProject(name) === null) throw new Refusal(404, `There is no project "${name}".`);
  return name;
}
