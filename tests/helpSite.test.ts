/*
 * Walks through the help pages in a browser and holds them against the program that they describe.
 * Each test gets a stage of its own, while the browser serves them all and closes at the end. The
 * earlier tests turn pages, search, open cheat sheets and fold the menu. The later ones gather
 * what the pages, the server's console or a cheat sheet say, gather what the program really has,
 * and expect the list of differences to be empty.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (path = "", width = 1200) => stage.open(`velmora/docs/${path}`, { width });
const isShown = (page: Page, selector: string) => page.locator(selector).isVisible();

test("the start screen's Help opens the pages, and the arrow keys turn them", async () => {
  const start = await stage.open("");
  // The wait for the new window begins before the click, so that a window which opens at once is
  // not missed.
  const [help] = await Promise.all([start.context().waitForEvent("page"), start.click("#open-tutorial-btn")]);
  await help.waitForSelector(".sidebar a.active[aria-current=page]");
  expect(await isShown(help, "#docs-prev")).toBe(false);
  // No previous page is shown here, so ArrowLeft has to leave the first page where it is. Had it
  // led elsewhere, ArrowDown would not arrive at first-steps.
  await help.keyboard.press("ArrowLeft");
  await help.keyboard.press("ArrowDown");
  await help.waitForURL("**/docs/first-steps/");
  // A cheat sheet on the way opens in the same window.
  await help.goto(new URL("../folder/", help.url()).href);
  await help.keyboard.press("ArrowRight");
  await help.waitForURL("**/docs/cheat-sheet/");
  // The start screen and the one help window make two. A key that opened its page in a new window
  // would make three.
  expect(help.context().pages()).toHaveLength(2);
});

test("the last page has no next one, and an address that the sidebar does not know has no neighbours", async () => {
  const page = await enter();
  const last = await page.locator(".sidebar a").last().getAttribute("href");
  // The attribute holds the address as it is written, perhaps a relative one, so it is resolved
  // against the page that it was read from.
  await page.goto(new URL(last!, page.url()).href);
  expect([await isShown(page, "#docs-prev"), await isShown(page, "#docs-next")]).toEqual([true, false]);
  // The query changes the address but not the page, which is enough for the sidebar to find no
  // entry for it. Both links then have to be hidden, the previous one too, which was visible a
  // moment ago.
  await page.goto(`${page.url()}?from=mail`);
  expect([await isShown(page, "#docs-prev"), await isShown(page, "#docs-next")]).toEqual([false, false]);
});

test("the search leads to the place on a page, and gives the menu back", async () => {
  const page = await enter("cues/audio/");
  // Typed key by key, so that the search hears the same events as from a person at the keyboard.
  await page.getByRole("searchbox").pressSequentially("go back earlier state");
  await page.locator("#docs-found a").first().waitFor();
  // The menu is looked at once, without waiting. That works only because the first result has been
  // awaited just before.
  expect(await isShown(page, ".sidebar summary >> nth=0")).toBe(false);
  // Keys belong to the field while somebody writes in it.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.waitForURL("**/docs/folder/#go-back-to-an-earlier-state");
  await page.getByRole("searchbox").fill("xyzzy");
  await page.getByText("Nothing found").waitFor();
  // An emptied field has to bring the menu back. The wait is for a visible link, so one that is
  // still hidden in the page does not satisfy it.
  await page.getByRole("searchbox").fill("");
  await page.locator(".sidebar a.active").waitFor();
});

test("both cheat sheets open in one window of their own", async () => {
  const page = await enter();
  const [sheet] = await Promise.all([page.waitForEvent("popup"), page.click(".popup-link >> nth=0")]);
  await sheet.waitForURL("**/cheat-sheet/");
  // The second link is clicked on the first page, yet the window that is already open has to
  // change its address. The count of two pages and the unchanged address of the first one confirm
  // that nothing else moved.
  await page.click(".popup-link >> nth=1");
  await sheet.waitForURL("**/session-sheet/");
  expect(page.context().pages()).toHaveLength(2);
  expect(page.url()).toMatch(/docs\/$/);
});

test("on a narrow screen the menu opens over the page, and a link, a touch beside it or Escape closes it", async () => {
  const page = await enter("", 900);
  const toggle = page.locator(".docs-menu-toggle");
  // Reads the class and the attribute in one go, so that both belong to the same moment, and
  // demands that they agree. A menu that looks closed but is announced as open fails here,
  // whichever way it was closed.
  const isOpen = async () => {
    const [isMarked, expanded] = await page.evaluate(() => [
      document.body.classList.contains("sidebar-open"),
      document.querySelector(".docs-menu-toggle")?.getAttribute("aria-expanded"),
    ]);
    expect(expanded).toBe(String(isMarked));
    return isMarked;
  };
  // Without this, the click on a link would load a page, and the new page would have a closed menu
  // whether or not the click had closed the old one. The listener sits on the window, so handlers
  // further in still run before it.
  await page.evaluate(() => addEventListener("click", (event) => event.preventDefault()));
  // Every round starts from a closed menu and leaves it closed, so the order of the ways does not
  // matter. The point 700, 400 lies beside the menu in a window 900 wide.
  for (const close of [
    () => toggle.click(),
    () => page.keyboard.press("Escape"),
    () => page.mouse.click(700, 400),
    () => page.click(".sidebar a.active"),
  ]) {
    await toggle.click();
    expect(await isOpen()).toBe(true);
    await close();
    expect(await isOpen()).toBe(false);
  }
  await toggle.click();
  // One pixel more than before is already a wide screen: the same click on a link that closed the
  // menu at 900 has to leave it marked as open at 901.
  await page.setViewportSize({ width: 901, height: 700 });
  await page.click(".sidebar a.active");
  expect(await isOpen()).toBe(true);
});

test("the entries that the pages speak of stand in the main menu and the preferences", async () => {
  await writeProject(stage.projectsDir, "Tide", { "score.svg": drawing(400, 200, "") });
  const page = await stage.enter("Tide");
  // Clicked from within the page, which works although the entry lies in a menu that is folded up.
  await page.evaluate(() => document.querySelector<HTMLElement>("[data-value=preferences]")!.click());
  await page.waitForSelector("#preferences-form button");
  const entries = await page.evaluate(() => {
    const clean = (text = "") => text.replace(/\s+/g, " ").trim();
    // Only the first child of an entry is read, since the element of a menu also contains its
    // whole submenu. A menu A with an entry B gives "A → B", the same form in which the pages name
    // it.
    const submenus = [...document.querySelectorAll("#hamburger-dropdown .has-submenu")].flatMap((menu) =>
      [...menu.querySelectorAll(".velmora-submenu > *")].map(
        (item) => `${clean(menu.firstChild!.textContent!)} → ${clean(item.firstChild!.textContent!)}`,
      ),
    );
    const tabs = document.querySelectorAll("#preferences-dialog button");
    return [...submenus, ...Array.from(tabs, (tab) => `Preferences → ${clean(tab.textContent!)}`)];
  });
  const pages = join(import.meta.dirname, "../public/docs/src");
  // Finds bold text with an arrow in it, within one line, and leaves the asterisks out. The paths
  // are relative to the folder because the listing is recursive, hence the join before reading.
  const named = readdirSync(pages, { recursive: true, encoding: "utf8" })
    .filter((file) => file.endsWith(".md"))
    .flatMap(
      (file) => readFileSync(join(pages, file), "utf8").match(/(?<=\*\*)[^*\n]+ → [^*\n]+(?=\*\*)/g) ?? [],
    );
  // If the pattern found nothing, the comparison below would pass without having compared
  // anything.
  expect(named.length).toBeGreaterThan(5);
  expect(named.filter((entry) => !entries.includes(entry))).toEqual([]);
});

test("the server's console leads to pages that are there", async () => {
  const console = await (await fetch(`${stage.address}host`)).text();
  // The slash at the front stays outside the group, because the address of the stage already ends
  // with one.
  const links = Array.from(console.matchAll(/href="\/(velmora\/docs\/[^"]*)"/g), ([, path]) => path!);
  expect(links).toContain("velmora/docs/on-stage/");
  const answers = await Promise.all(links.map((path) => fetch(stage.address + path)));
  // Collects addresses instead of counting, so that a failure names the pages that did not answer.
  expect(answers.filter(({ ok }) => !ok).map(({ url }) => url)).toEqual([]);
});

test("the session cheat sheet names the keys that the score has", async () => {
  const start = await stage.open("");
  // The list of keys need not be visible: it is enough that it is in the page, as textContent also
  // reads hidden text.
  await start.waitForSelector("#keybindings-popup kbd", { state: "attached" });
  const keys = await start.evaluate(() => document.getElementById("keybindings-popup")!.textContent);
  const sheet = await enter("session-sheet/");
  const rows = await sheet.locator("tbody tr").allInnerTexts();
  // The browser puts a tab between the cells of a row, so the last piece is the text of the last
  // cell. A row of "K", tab, "Play" gives "Play".
  const labels = rows.map((row) => row.split("\t").at(-1)!.trim());
  expect(labels.length).toBeGreaterThan(10);
  expect(labels.filter((label) => !keys.includes(label))).toEqual([]);
});
