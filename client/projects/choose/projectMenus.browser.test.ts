/*
 * Runs the menus, the project dialog and the list of recent projects together in a real DOM with
 * real local storage. Only fetch, the console's log and the project loader are replaced, so a
 * click is followed all the way to the loader's call. Tests steer the server's answer and the
 * loader's state through two variables that the replacements read at each call.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openProjectByName, registerProjectLoader } from "../open/openProject.ts";
import { populateProjectMenu } from "./projectMenus.ts";
import { openProjectsDialog } from "./projectModal.ts";
import { getRecentProjects, recordRecentProject } from "./recentProjects.ts";

const get = (id: string) => document.getElementById(id)!;
const texts = (id: string) => [...get(id).children].map((child) => child.textContent);

let listing: unknown = [];
const load = vi.fn(async () => true);
let isLoading = false;

beforeEach(async () => {
  // Fresh elements for each test also lack the mark that fill leaves on a submenu, so its listener
  // is attached anew.
  document.body.innerHTML = `
    <div id="projects-submenu"></div><div id="demos-submenu"></div>
    <div id="project-modal" class="hidden"><h2></h2><div id="project-list"></div></div>`;
  localStorage.clear();
  listing = [];
  isLoading = false;
  load.mockClear();
  registerProjectLoader({ load, isLoading: () => isLoading });
  vi.spyOn(console, "log").mockImplementation(() => {});
  // Each call needs a Response of its own, because a body can be read only once.
  vi.spyOn(window, "fetch").mockImplementation(async () => Response.json(listing));
});
afterEach(() => vi.restoreAllMocks());

test("the Projects menu lists recent projects first, names as text, and opens what is clicked", async () => {
  listing = ["<b>Trio</b>", "Aubade", "demo-kites"];
  // The demo and the number 7 are left out of the menu, but "gone" stays: the menu does not
  // compare recent names with the listing.
  localStorage.setItem("velmoraRecentProjects", JSON.stringify(["gone", "demo-kites", 7]));
  await populateProjectMenu();
  // The empty text is the divider. "<b>Trio</b>" precedes "Aubade" because the sort goes by
  // character code, and "<" comes before "A".
  expect(texts("projects-submenu")).toEqual(["gone", "", "<b>Trio</b>", "Aubade"]);
  (get("projects-submenu").children[3] as HTMLElement).click();
  await vi.waitFor(() => expect(load).toHaveBeenCalledWith("Aubade", { resetOnLoad: true }));
});

test("the Demos menu calls each demo by its title, and opens its folder", async () => {
  listing = [
    { name: "demo-kites", title: "Kites in the wind", category: "Animation" },
    { name: "demo-bells", category: "Animation" },
  ];
  await populateProjectMenu();
  // Category items carry no data-value, so this finds only the demos, sorted by folder name:
  // demo-bells, then demo-kites.
  const [bells, kites] = get("demos-submenu").querySelectorAll<HTMLElement>("[data-value]");
  expect([bells?.textContent, kites?.textContent]).toEqual(["demo-bells", "Kites in the wind"]);
  kites?.click();
  await vi.waitFor(() => expect(load).toHaveBeenCalledWith("demo-kites", { resetOnLoad: true }));
});

test("a server without projects says so, and a silent one leaves the menus as they were", async () => {
  await populateProjectMenu();
  expect([texts("projects-submenu"), texts("demos-submenu")]).toEqual([
    ["(no projects yet)"],
    ["(no demos found)"],
  ]);
  vi.mocked(window.fetch).mockRejectedValue(new TypeError("Failed to fetch"));
  get("projects-submenu").textContent = "as before";
  await populateProjectMenu();
  expect(get("projects-submenu").textContent).toBe("as before");
});

test("the project list leaves out recent projects that the server no longer has", async () => {
  listing = ["Aubade", "Trio", "demo-kites"];
  recordRecentProject("gone");
  recordRecentProject("Trio");
  await openProjectsDialog();
  // Only the first two are compared, since the list of projects ends with a note for the folder;
  // the list of demos has no such note.
  expect(texts("project-list").slice(0, 2)).toEqual(["Trio", "Aubade"]);
  await openProjectsDialog("demos");
  expect(texts("project-list")).toEqual(["demo-kites"]);
  expect(get("project-modal").classList.contains("hidden")).toBe(false);
});

test("a project is not opened while another still loads, nor when it has gone", async () => {
  listing = ["Trio"];
  expect(await openProjectByName("gone")).toBe(false);
  isLoading = true;
  expect(await openProjectByName("Trio")).toBe(false);
  expect(load).not.toHaveBeenCalled();
  isLoading = false;
  // A listing that cannot be fetched does not count as a missing project, so the opening goes
  // ahead.
  vi.mocked(window.fetch).mockRejectedValue(new TypeError("Failed to fetch"));
  expect(await openProjectByName("Trio")).toBe(true);
});

test("the twelve last projects are remembered, each once", () => {
  for (let piece = 1; piece <= 13; piece++) recordRecentProject(`piece ${piece}`);
  recordRecentProject("piece 5");
  // Thirteen pieces push out piece 1. Piece 5 is then moved to the front instead of being added
  // again, so the count stays at twelve.
  expect(getRecentProjects()).toHaveLength(12);
  expect(getRecentProjects().slice(0, 2)).toEqual(["piece 5", "piece 13"]);
  expect(getRecentProjects()).not.toContain("piece 1");
});
