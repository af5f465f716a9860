import { join, relative, sep } from "node:path";
import { whyNoNewName } from "../../common/projectName.ts";
import { isThere } from "./isThere.ts";
import { RefusedPath } from "./projectPaths.ts";

/** Throws when a file or folder would get a name by which other systems have none. What is there keeps its name. */
export async function refuseNewNames(folder: string, path: string): Promise<void> {
  let place = folder;
  for (const name of relative(folder, path).split(sep)) {
    place = join(place, name);
    const problem = whyNoNewName(name);
    if (problem && !(await isThere(place))) throw new RefusedPath(problem);
  }
}
