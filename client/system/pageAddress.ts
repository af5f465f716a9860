/*
 * Chooses between project and start screen by the address, at load and again when the browser's
 * history moves. A dedicated view leaves before the history listener is added.
 */
import { project } from "../state/project.ts";
import { loadProject } from "./loadProject.ts";
import { showSplashScreen } from "./startScreen.ts";

/** Opens what the page's address names, else shows the start screen. */
export function initProjectFromURL(): void {
  const address = new URLSearchParams(location.search);
  const view = address.get("view");
  if (view && view.toLowerCase() !== "score") {
    console.log(`[URL] Dedicated view "${view}" -- skipping project load`);
    return;
  }
  const name = address.get("project");
  if (name) void loadProject(name);
  else showSplashScreen();
  addEventListener("popstate", followHistory);
}

function followHistory(): void {
  const name = new URLSearchParams(location.search).get("project");
  // An entry for the project already open changes nothing; another name reloads the page, which
  // then opens it from the address.
  if (!name) showSplashScreen();
  else if (name !== project.currentProject) location.reload();
}
