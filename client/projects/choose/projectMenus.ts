/*
 * Builds the Projects and Demos submenus from the server's listing and the recent projects, and
 * opens what is chosen in them. Importing the module is enough to have the menus filled again
 * after each load and, while a project is loaded, after each change of the recent ones. Each
 * filling fetches the listing, builds all items and swaps them in only where their text differs.
 * Choices arrive either as clicks on an item or as an event on the submenu.
 */
import { publish } from "../../core/pageGlobals.ts";
import { projectLoaded } from "../../state/afterLoad.ts";
import { project } from "../../state/project.ts";
import { element } from "../../ui/element.ts";
import { openProject, openProjectByName } from "../open/openProject.ts";
import { wordsOf } from "./projectCard.ts";
import { fetchProjects, groupDemos, isDemo, type ListedProject, otherProjects } from "./projectListing.ts";
import { getRecentProjects, onRecentProjectsChange } from "./recentProjects.ts";

/** Fills the Projects and Demos submenus of the main menu; they stay as they were when the server is silent. */
export async function populateProjectMenu(): Promise<void> {
  try {
    // Awaited before either submenu is touched, so a failed request changes neither.
    const listing = await fetchProjects();
    fill("demos-submenu", demoItems(listing));
    fill("projects-submenu", projectItems(listing));
    console.log(`[ProjectMenu] ✅ Updated: ${listing.length} projects`);
  } catch (error) {
    console.error("[ProjectMenu] 🔥 Failed:", error);
  }
}

publish({ populateProjectMenu });
// A score that opens comes first.
onRecentProjectsChange(() => project._projectLoaded && void populateProjectMenu());
projectLoaded.on(() => void populateProjectMenu());

function demoItems(listing: readonly ListedProject[]): HTMLElement[] {
  const groups = groupDemos(listing);
  if (groups.length === 0) return [emptyItem("(no demos found)")];
  return groups.map(([category, demos]) =>
    element(
      "div",
      { class: "velmora-menu-item has-submenu", role: "menuitem", tabindex: "-1" },
      category,
      element("div", { class: "velmora-submenu", role: "menu" }, ...demos.map(projectItem)),
    ),
  );
}

function projectItems(listing: readonly ListedProject[]): HTMLElement[] {
  // These names are not checked against the listing, so a recent project that the server does not
  // list still gets an item.
  const recent = getRecentProjects().filter((name) => !isDemo(name));
  const others = otherProjects(listing, recent);
  if (recent.length + others.length === 0) return [emptyItem("(no projects yet)")];
  // A name that is not in the listing yields undefined here and is shown without a problem.
  const problems = new Map(listing.map(({ name, problem }) => [name, problem]));
  const items = (names: readonly string[]) =>
    names.map((name) => projectItem({ name, problem: problems.get(name) }));
  // The divider stands only between two groups that both have items; with no recent projects the
  // others begin at the top.
  const divider = recent.length && others.length ? [element("div", { class: "velmora-divider" })] : [];
  return [...items(recent), ...divider, ...items(others)];
}

function projectItem(project: ListedProject): HTMLElement {
  const { name } = project;
  const { heading, line } = wordsOf(project);
  const item = element(
    "div",
    {
      class: "velmora-menu-item",
      role: "menuitem",
      tabindex: "-1",
      "data-value": `project:${name}`,
      title: line || undefined,
    },
    heading,
  );
  item.addEventListener("click", () => void openProjectByName(name));
  return item;
}

/**
 * It has neither a data-value nor a click listener, so choosing it opens nothing.
 */
function emptyItem(text: string): HTMLElement {
  return element(
    "div",
    { class: "velmora-menu-item disabled", role: "menuitem", "aria-disabled": "true" },
    text,
  );
}

function fill(id: string, items: readonly HTMLElement[]): void {
  const submenu = document.getElementById(id);
  if (!submenu) return;
  // The listing comes anew with every load; an open submenu closes only when something in it has changed.
  const words = (elements: Iterable<Element>) => [...elements].map((item) => item.textContent).join("\n");
  // The text of a category item includes the demos inside it, so a demo added to a category counts
  // as a change, too.
  if (words(items) !== words(submenu.children)) submenu.replaceChildren(...items);
  // fill runs again with each listing, and the mark keeps one choice from opening a project
  // several times. The listener sits on the submenu itself and so outlives the items that are
  // replaced.
  if (submenu.dataset.wired) return;
  submenu.dataset.wired = "true";
  // Scripts choose a project by sending the menu's own event to one of its items.
  submenu.addEventListener("velmora:select", (event) => {
    // The detail may have any shape, so each step is optional and the value is tested before use;
    // "project:Trio" then opens Trio.
    const value = event instanceof CustomEvent ? event.detail?.item?.dataset?.value : undefined;
    if (typeof value === "string" && value.startsWith("project:"))
      void openProject(value.slice("project:".length));
  });
  console.log("[ProjectMenu] submenus wired");
}
