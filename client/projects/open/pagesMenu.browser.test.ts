import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defineCue } from "../../engine/defineCue.ts";
import { buildPageRegistryFromDirIndex } from "../../score/pageRegistry.ts";
import { pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { refreshAllPagesMenu } from "./pagesMenu.ts";

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  document.body.innerHTML = `<div id="pages-submenu"></div>`;
});
afterEach(() => vi.restoreAllMocks());

const items = () => [...document.querySelectorAll<HTMLElement>("#pages-submenu > .velmora-menu-item")];

async function openPages(...pages: string[]): Promise<void> {
  project.currentProject = "piece";
  vi.spyOn(window, "fetch").mockImplementation(async () => Response.json({ ok: true, pages }));
  await buildPageRegistryFromDirIndex();
}

test("the menu waits about a second for the pages, then gives up", async () => {
  refreshAllPagesMenu();
  await vi.waitFor(
    () => expect(console.warn).toHaveBeenCalledWith(expect.stringContaining("giving up")),
    5000,
  );
  expect(items()).toHaveLength(0);
});

test("the menu leads to each page and back to the score", async () => {
  const visited: string[] = [];
  defineCue("cueNav", { fire: ({ action }) => visited.push(action) });
  project.scrollModeAvailable = true;
  await openPages("home", "<b>2</b>");
  refreshAllPagesMenu();
  expect(items().map(({ textContent }) => textContent)).toEqual(["← scrolling score", "home", "<b>2</b>"]);
  items()[0]!.click();
  items()[1]!.click();
  pageView.pageState = { mode: "page", current: "home" };
  items()[0]!.click();
  expect(visited).toEqual(["home", "scroll"]);

  await openPages();
  refreshAllPagesMenu();
  expect(items().map(({ textContent, className }) => [textContent, className])).toEqual([
    ["(No pages)", "velmora-menu-item disabled"],
  ]);
});
