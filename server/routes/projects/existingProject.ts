import { assertSafeProjectName, type ProjectPaths } from "../../projects/projectPaths.ts";
import { Refusal } from "../requests/refusal.ts";

/** The name of a project that exists. Nothing is ever written for one that does not. */
export async function existingProject(paths: ProjectPaths, name: unknown): Promise<string> {
  assertSafeProjectName(name);
  if ((await paths.findProject(name)) === null) throw new Refusal(404, `There is no project "${name}".`);
  return name;
}
