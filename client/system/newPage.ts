/*
 * Opens a dialog for a page name, fills in a name that the server suggests, and on submit has the
 * server add the page to the project. Errors from either request appear in the dialog's message
 * line.
 */
import { askServer, reasonOf } from "../core/askServer.ts";
import { element } from "../core/element.ts";
import { project } from "../state/project.ts";
import { button, messageLine, openDialogCard } from "./dialogCard.ts";
import { showNotice } from "./noticeBar.ts";
import { refreshPages } from "./openProject.ts";

/** Asks for a name and adds a blank page to the open project. */
export async function newPage(): Promise<void> {
  // Read once, when the dialog is asked for: the page goes to this project even if another one is
  // opened before the form is submitted.
  const projectName = project.currentProject;
  if (!projectName) {
    showNotice("Open a project first. A page belongs to a project.");
    return;
  }
  const route = `/api/project/${encodeURIComponent(projectName)}`;
  const { line, say } = messageLine("new-page-message");
  const name = element("input", {
    class: "field",
    type: "text",
    "aria-label": "Name of the page",
    autocomplete: "off",
  });
  const form = element(
    "form",
    { class: "dialog-form" },
    name,
    line,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close()),
      element("button", { type: "submit", class: "button button--primary" }, "Create"),
    ),
  );
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    void create();
  });
  const dialog = openDialogCard("velmora-new-page", "New page", form);

  async function create(): Promise<void> {
    try {
      const { page } = await askServer<{ page: string }>(`${route}/new-page`, { name: name.value.trim() });
      dialog.close();
      // Shows the name the server answered with, which need not be the one typed.
      showNotice(`The page “${page}” is ready. You find it under Pages in the menu.`);
      await refreshPages();
    } catch (error) {
      say(reasonOf(error), "bad");
    }
  }

  try {
    const { suggested } = await askServer<{ suggested: string }>(`${route}/pages`);
    // The dialog is already usable while the suggestion is on its way, so a name typed in the
    // meantime is kept.
    if (!name.value) name.value = suggested;
    name.select();
  } catch (error) {
    say(reasonOf(error), "bad");
  }
}
