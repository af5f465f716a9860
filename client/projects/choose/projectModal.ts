/*
 * Lists the projects or the demos in a dialog and opens the one that is clicked. The listing is
 * fetched before anything is shown, so a failure ends in a notice and leaves the dialog as it was.
 * Rows are built at once from listing and recent projects, while notes about the projects folder
 * are filled in when the server answers. Opening and closing share the function that releases the
 * focus.
 */
import { publish } from "../../core/pageGlobals.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { element } from "../../ui/element.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { openProjectByName } from "../open/openProject.ts";
import { projectPicture, wordsOf } from "./projectCard.ts";
import { fetchProjects, isDemo, type ListedProject, otherProjects } from "./projectListing.ts";
import { findProjectsFolder, whyNoProjects } from "./projectsFolder.ts";
import { getRecentProjects } from "./recentProjects.ts";

export type ProjectListMode = "projects" | "demos";

/**
 * Set from the first opening until the dialog closes, and null otherwise.
 */
let releaseFocus: (() => void) | null = null;

export async function openProjectsDialog(mode: ProjectListMode = "projects"): Promise<void> {
  try {
    openProjectModal(await fetchProjects(), mode);
  } catch (error) {
    console.error("[openProjectsDialog]", error);
    showNotice("The projects could not be listed. Is the server still running?");
  }
}

/** Shows the list of projects, recently opened ones first, or the list of demos. */
function openProjectModal(listing: readonly ListedProject[], mode: ProjectListMode = "projects"): void {
  const modal = document.getElementById("project-modal");
  const list = document.getElementById("project-list");
  if (!modal || !list) {
    console.warn("[SPLASH] Modal elements not found", { modal: !!modal, list: !!list });
    return;
  }
  const heading = modal.querySelector("h2");
  if (heading) heading.textContent = mode === "demos" ? "Demos" : "Projects";
  list.replaceChildren(...(mode === "demos" ? demoLines(listing) : projectLines(listing)));
  modal.classList.remove("hidden");
  // Opening again while the dialog is up, as from projects to demos, only exchanges the list.
  // Holding the focus a second time would overwrite the first release function, which then could
  // not be called.
  releaseFocus ??= holdFocus(modal, closeProjectModal);
}

/**
 * May be called when nothing is open: the class is then there already, and there is no focus to
 * release.
 */
export function closeProjectModal(): void {
  document.getElementById("project-modal")?.classList.add("hidden");
  releaseFocus?.();
  releaseFocus = null;
}

/** The Close button of the dialog, and a click beside its card. */
export function initProjectModal(): void {
  const modal = document.getElementById("project-modal");
  document.getElementById("project-modal-close")?.addEventListener("click", closeProjectModal);
  modal?.addEventListener("click", (event) => {
    // Clicks inside the card bubble up to here as well, but with another target; without this
    // check each of them would close the dialog.
    if (event.target === modal) closeProjectModal();
  });
}

publish({ openProjectsDialog, closeProjectModal });

function demoLines(listing: readonly ListedProject[]): HTMLElement[] {
  // filter makes a new array, so the sort does not reorder the caller's listing.
  const demos = listing
    .filter(({ name }) => isDemo(name))
    .sort((one, other) => (one.name < other.name ? -1 : 1));
  return demos.length ? demos.map(makeProjectItem) : [note("No demos on this server.")];
}

function projectLines(listing: readonly ListedProject[]): HTMLElement[] {
  const known = new Map(listing.map((project) => [project.name, project]));
  // Unlike the menu, the dialog drops recent names that the listing lacks. This also makes the
  // lookup below sure to succeed, as the other names come from the listing itself.
  const recent = getRecentProjects().filter((name) => !isDemo(name) && known.has(name));
  const items = [...recent, ...otherProjects(listing, recent)].map((name) =>
    makeProjectItem(known.get(name)!),
  );
  const footer = note("");
  const noneYet = note("No projects yet — use New to create one.");
  // Neither request is waited for, so the rows appear without delay. The texts are set on elements
  // already handed out; when there are projects, noneYet is not among them and its text is never
  // seen.
  void whyNoProjects().then((reason) => {
    if (reason) noneYet.textContent = reason;
  });
  void findProjectsFolder().then((folder) => {
    if (folder) footer.textContent = `Projects folder: ${folder}`;
  });
  // The footer is there from the start, empty until the folder is known, and stays empty when the
  // server does not tell.
  return [...(items.length ? items : [noneYet]), footer];
}

function makeProjectItem(project: ListedProject): HTMLElement {
  const { name } = project;
  const { heading, line } = wordsOf(project);
  const item = element(
    "button",
    { type: "button", class: "project-item" },
    projectPicture(project),
    element(
      "span",
      { class: "project-words" },
      // Scripts find a project here by its name, also where the title says more.
      ...(heading === name ? [] : [element("span", { class: "project-title" }, heading)]),
      element("span", { class: "project-name", hidden: heading !== name }, name),
      element("span", { class: "project-line" }, line),
    ),
  );
  item.addEventListener("click", () => {
    // The opening is started but not awaited, so the dialog closes at once and not only when the
    // project has loaded.
    void openProjectByName(name);
    closeProjectModal();
  });
  return item;
}

function note(text: string): HTMLElement {
  return element("div", { class: "project-list-note" }, text);
}
