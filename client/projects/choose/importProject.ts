/*
 * Lets the user pick a folder or files, plans them as a project and uploads them one after
 * another. Choosing puts the plan into variables of the dialog and the name field; submitting
 * reads them, creates the project, sends the files and opens the result. The variables last as
 * long as one dialog, so a failed upload can be tried again without choosing anew.
 */
import { reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { sendProjectFile } from "../../files/sendProjectFile.ts";
import { button, fieldRow, messageLine, openDialogCard } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { makeProject, openNewProject } from "./createProject.ts";
import { type ChosenFile, planImport } from "./planImport.ts";

/** Brings a folder or a drawing from this device to the server as a new project, and opens it. */
export function projectImport(): void {
  const { line, say } = messageLine("import-message");
  const name = element("input", {
    class: "field",
    type: "text",
    "aria-label": "Name of the piece",
    autocomplete: "off",
  });
  const start = button("Import", () => void run(), { type: "submit", class: "button button--primary" });
  const ready = fieldRow({ class: "dialog-row hidden" }, name, start);
  const dialog = openDialogCard(
    "velmora-import",
    "Import a project",
    element(
      "p",
      {},
      "Choose a folder with your score as score.svg, and its pages, audio and texts if there are any. A single drawing will do, too.",
    ),
    element(
      "div",
      { class: "dialog-row" },
      button("Choose a folder…", () => void choose(true)),
      button("Choose files…", () => void choose(false)),
    ),
    ready,
    line,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close()),
    ),
  );

  let uploads: readonly ChosenFile<File>[] = [];
  /** A drawing by itself begins as a new score does: in a minute from end to end. */
  let isLoneDrawing = false;
  /** After a broken upload the project is there already: a second try goes on filling it. */
  let made = "";

  async function choose(folder: boolean): Promise<void> {
    const plan = planImport(await chooseFiles(folder));
    ready.classList.toggle("hidden", plan.kind === "refused");
    if (plan.kind === "refused") return say(plan.reason, "bad");
    uploads = plan.uploads;
    // A folder that holds a single file does not count: for it, makeProject is called with
    // withoutPreferences true.
    isLoneDrawing = !folder && uploads.length === 1;
    name.value = plan.name;
    say(uploads.length === 1 ? "1 file" : `${uploads.length} files`);
    name.focus();
  }

  async function run(): Promise<void> {
    const project = name.value.trim();
    start.disabled = true;
    try {
      // A second try under the same name skips the creation and sends all files again from the
      // first; a changed name differs from made and gets a project of its own.
      if (made !== project)
        await makeProject(project, { withoutScore: true, withoutPreferences: !isLoneDrawing });
      made = project;
      for (const [done, { path, file }] of uploads.entries()) {
        say(`${done + 1} of ${uploads.length}: ${path}`);
        // The path goes in front of the reason, and the throw ends the loop, so later files are
        // not sent after a failure.
        await sendProjectFile(project, path, file).catch((error) => {
          throw new Error(`${path}: ${reasonOf(error)}`);
        });
      }
      dialog.close();
      // planImport has already renamed a lone drawing to score.svg. This is undefined for a
      // project that has only pages, or a score called something like score-2.svg.
      const score = uploads.find(({ path }) => path === "score.svg")?.path;
      void openNewProject(project, "Your files have been copied. From now on, draw on the copy:", score);
    } catch (error) {
      say(`✗ ${reasonOf(error)}`, "bad");
    } finally {
      start.disabled = false;
    }
  }
}

publish({ projectImport });

function chooseFiles(folder: boolean): Promise<ChosenFile<File>[]> {
  const input = element("input", { type: "file", multiple: true, webkitdirectory: folder });
  return new Promise((resolve) => {
    input.addEventListener("change", () => {
      const files = [...(input.files ?? [])];
      // webkitRelativePath is an empty string for files chosen without a folder, so the fallback
      // needs || and would not work with ??.
      resolve(files.map((file) => ({ path: file.webkitRelativePath || file.name, file })));
    });
    input.click();
  });
}
