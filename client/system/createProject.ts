/*
 * Asks for a project name in a dialog, has the server make the folder and then opens the project.
 * The form hands the trimmed name to the creating step, whose checks and request throw on failure.
 * A failure is shown in the dialog, which stays open for another try.
 */
import { isProjectName } from "../../common/projectName.ts";
import { askServer, reasonOf } from "../core/askServer.ts";
import { element } from "../core/element.ts";
import { publish } from "../core/pageGlobals.ts";
import { button, messageLine, openDialogCard } from "./dialogCard.ts";
import { showProjectCreated } from "./hintDialog.ts";
import { openProject } from "./openProject.ts";

/** Asks for a name and opens a new project of that name, made from the server's template. */
export function projectNew(): void {
  const { line, say } = messageLine("new-project-message");
  const name = element("input", {
    id: "new-project-name",
    class: "field",
    type: "text",
    placeholder: "Name of the piece",
    "aria-label": "Name of the piece",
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
  // The handlers may name `dialog` before its declaration further down, since they run only on a
  // click or submit, when it has been assigned.
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    void create(name.value.trim()).then(
      () => dialog.close(),
      (error) => say(reasonOf(error), "bad"),
    );
  });
  const dialog = openDialogCard("velmora-new-project", "New project", form);
  name.focus();
}

/**
 * Settles once the folder exists. Opening is deliberately not awaited, so the dialog closes
 * without waiting for the project to load, and the closing hint appears only if it did open.
 */
async function create(name: string): Promise<void> {
  await makeProject(name);
  void openProject(name).then((isOpen) => {
    if (isOpen) void showProjectCreated(name);
  });
}

/** Makes the project's folder on the server; `withoutScore`, when its files come from somewhere else. */
export async function makeProject(name: string, { withoutScore = false } = {}): Promise<void> {
  // A name of blanks reaches this as "" from the form and gets its own message, before the general
  // check on names.
  if (!name) throw new Error("Give the piece a name first.");
  if (!isProjectName(name))
    throw new Error("A name cannot hold a slash, begin with a dot, or be longer than 200 characters.");
  await askServer("/api/project/new", { name, withoutScore });
}

publish({ projectNew });
