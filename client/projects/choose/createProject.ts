import { isProjectName, whyNoNewName } from "../../../common/projectName.ts";
import { askServer, Refusal } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";
import { openProject } from "../open/openProject.ts";
import { showProjectCreated } from "./hintDialog.ts";

/** Asks for a name and opens a new project of that name, made from the server's template. */
export function projectNew(): void {
  openNameDialog("new-project", { heading: "New project", label: "Name of the piece", create });
}

async function create(name: string): Promise<void> {
  await makeProject(name);
  void openNewProject(
    name,
    "This is a first score to draw on. Open it in Inkscape or any editor that saves SVG:",
    "score.svg",
  );
}

/** Opens a project that has just been made, and tells its maker where to draw on it. */
export async function openNewProject(name: string, introduction: string, file?: string): Promise<void> {
  if (await openProject(name)) await showProjectCreated(name, introduction, file);
}

/** Makes the project's folder on the server, without those of its files that come from somewhere else. */
export async function makeProject(
  name: string,
  { withoutScore = false, withoutPreferences = false } = {},
): Promise<void> {
  if (!name) throw new Error("Give the piece a name first.");
  if (!isProjectName(name))
    throw new Error("A name cannot hold a slash, begin with a dot, or be longer than 200 characters.");
  const problem = whyNoNewName(name);
  if (problem) throw new Error(problem);
  await askServer("/api/project/new", { name, withoutScore, withoutPreferences }).catch((error) => {
    if (!(error instanceof Refusal) || error.status !== 409) throw error;
    throw new Error("There is a piece of this name already. Give this one another name.");
  });
}

publish({ projectNew });
