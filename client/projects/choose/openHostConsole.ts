import { populateProjectMenu } from "./projectMenus.ts";
import { projectsFolder } from "./projectsFolder.ts";

/** Leads the host to where settings are changed. Back from there, the page reads anew which projects there are. */
export function openHostConsole(): void {
  window.open("/host", "_blank", "noopener");
  const readAnew = () => {
    projectsFolder._userProjectsDir = undefined;
    void populateProjectMenu();
  };
  addEventListener("focus", readAnew, { once: true });
}
