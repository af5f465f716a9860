/*
 * Adds a page to the open project by way of a name dialog. The dialog opens first and the server's
 * suggestion follows when it arrives, while create runs only once a name is handed over.
 */
import { askServer } from "../../core/askServer.ts";
import { project } from "../../state/project.ts";
import { openNameDialog } from "../../ui/nameDialog.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { refreshPages } from "../open/openProject.ts";

/** Asks for a name and adds a blank page to the open project. */
export async function newPage(): Promise<void> {
  const projectName = project.currentProject;
  if (!projectName) {
    showNotice("Open a project first. A page belongs to a project.");
    return;
  }
  const route = `/api/project/${encodeURIComponent(projectName)}`;
  const { input, complain } = openNameDialog("new-page", {
    heading: "New page",
    label: "Name of the page",
    async create(name) {
      const { page } = await askServer<{ page: string }>(`${route}/new-page`, { name });
      showNotice(`The page “${page}” is ready. You find it under Pages in the menu.`);
      await refreshPages();
    },
  });
  try {
    const { suggested } = await askServer<{ suggested: string }>(`${route}/pages`);
    // Something may have been typed while the request was under way; such text is kept and merely
    // selected.
    if (!input.value) input.value = suggested;
    input.select();
  } catch (error) {
    complain(error);
  }
}
