import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { loadItems } from "./savedItems.ts";

/** Opens a project of which nothing is kept; what the test before had yet to save has gone elsewhere. */
export async function openItemsForTests(name = "Tide"): Promise<void> {
  await loadItems("Elsewhere");
  localStorage.clear();
  project.currentProject = name;
  await reachMoment("opening");
}
