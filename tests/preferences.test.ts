import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject, writeTicking } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeTicking(stage.projectsDir, 4, { duration_minutes: 2, playheadBorder: "none" });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const fileOf = () => join(stage.projectsDir, "ticking/preferences.json");
const stored = async () => JSON.parse(await readFile(fileOf(), "utf8"));
const value = (page: Page, name: string) => page.evaluate((key) => Reflect.get(window, key), name);

async function enter(): Promise<Page> {
  const page = await stage.enter("ticking");
  await page.waitForSelector("#score", { state: "attached" });
  return page;
}

async function openDialog(page: Page): Promise<void> {
  await page.click("#hamburger-dropdown > button");
  await page.click('[data-value="preferences"]');
  await page.click('.vlm-dialog-tab:text-is("Playing")');
}

/** Saves the preferences, and answers once the page has opened its score with them. */
async function save(page: Page): Promise<void> {
  const opened = page.evaluate(
    () =>
      new Promise<void>((done) => addEventListener("velmora:project-loaded", () => done(), { once: true })),
  );
  await page.click("#preferences-save");
  await opened;
}

test("what one performer saves holds for all at once, beside what others have changed meanwhile", async () => {
  const [composer, player, viola] = await Promise.all([enter(), enter(), enter()]);
  await player.evaluate("globalThis.isSamePage = true");
  // A score's own script may do so at any moment.
  await player.evaluate("setPlayheadVisibility('none')");
  await viola.click("#invert-button");
  await openDialog(composer);
  await composer.fill("#pref-duration_minutes", "3");
  await writeFile(fileOf(), JSON.stringify({ ...(await stored()), projectAuthor: "Ada", custom: [1] }));
  await save(composer);

  expect(await stored()).toMatchObject({
    duration_minutes: 3,
    projectAuthor: "Ada",
    custom: [1],
    playheadBorder: "none",
  });
  for (const page of [player, viola, composer]) {
    await expect.poll(() => value(page, "duration").catch(() => null)).toBe(180_000);
  }
  expect(await viola.locator("html.inverted").count()).toBe(1);
  // Also once the room has said how long the score is.
  const later = await enter();
  await expect.poll(() => value(later, "duration")).toBe(180_000);
  expect(await value(player, "duration")).toBe(180_000);
  expect(await value(player, "isSamePage")).toBe(true);
  expect(await player.locator("#playhead").getAttribute("style")).toContain("opacity: 0");
});

test("performers who save in one moment keep what each of them has changed", async () => {
  const typed = { duration_minutes: "3", defaultPage: "coda", defaultPlaybackSpeed: "2" };
  const pages = await Promise.all(
    Object.entries(typed).map(async ([key, text]) => {
      const page = await enter();
      await openDialog(page);
      await page.fill(`#pref-${key}`, text);
      return page;
    }),
  );
  await Promise.all(pages.map((page) => save(page)));
  expect(await stored()).toMatchObject({ duration_minutes: 3, defaultPage: "coda", defaultPlaybackSpeed: 2 });
});

test("a score that is turned round goes the new way on every screen", async () => {
  const [composer, player] = await Promise.all([enter(), enter()]);
  await openDialog(composer);
  await composer.selectOption("#pref-scrollDirection", "rtl");
  await save(composer);
  for (const page of [composer, player]) {
    await expect.poll(() => value(page, "playheadX").catch(() => null), { timeout: 20_000 }).toBe(500);
  }
});

test("a score that loops begins again on all pages at once, and each note is heard once", async () => {
  await writeTicking(stage.projectsDir, 4, { loopPlayback: true });
  const [player, listener] = await Promise.all([enter(), enter()]);
  await player.keyboard.press("Space");
  await expect.poll(() => stage.heard.length, { timeout: 30_000 }).toBeGreaterThanOrEqual(10);
  expect(stage.heard.slice(0, 10).map(({ args }) => args[1])).toEqual([1, 2, 3, 4, 1, 2, 3, 4, 1, 2]);
  expect(await value(listener, "isPlaying")).toBe(true);
});

test("settings that cannot be read are not written over, and the performer is told", async () => {
  const page = await enter();
  await openDialog(page);
  await page.check("#pref-darkMode");
  await writeFile(fileOf(), '{ "duration_minutes": 4,');
  await page.click("#preferences-save");
  await page.waitForSelector("#preferences-save-status:text('Save failed: preferences.json is damaged')");
  expect(await readFile(fileOf(), "utf8")).toBe('{ "duration_minutes": 4,');

  await writeFile(fileOf(), '{ "duration_minutes": 4 }');
  await save(page);
  expect(await stored()).toMatchObject({ duration_minutes: 4, darkMode: true });
});

test("the playhead lies across a score that runs down the window, as thick as the project says", async () => {
  await writeProject(stage.projectsDir, "tall", { "score.svg": drawing(210, 297, "") }, { playheadWidth: 6 });
  const page = await stage.open("?project=tall", { width: 800, height: 600 });
  await expect.poll(() => page.locator("#playhead").boundingBox()).toMatchObject({ width: 800, height: 6 });
});

test("each piece begins with the usual playhead, bars and handling, whatever was played before", async () => {
  const veiled = {
    playheadVisibility: "none",
    playheadColor: "#0000ff",
    playheadWidth: 12,
    playheadBorder: "2px solid",
    playzoneColor: "blue",
    pinControls: false,
    pinTopbar: false,
    showGestureZones: true,
    wheelSeekSensitivity: 3,
  };
  await writeProject(stage.projectsDir, "veiled", { "score.svg": drawing(600, 200, "") }, veiled);
  const look = (page: Page) =>
    page.evaluate(() => {
      const styleOf = (id: string) => getComputedStyle(document.getElementById(id)!);
      const { backgroundColor, width, borderRightWidth, opacity } = styleOf("playhead");
      return [
        backgroundColor,
        width,
        borderRightWidth,
        opacity,
        styleOf("playzone").backgroundColor,
        styleOf("playzone").opacity,
        styleOf("gesture-zones-overlay").display,
        Reflect.get(window, "wheelSeekSensitivity"),
        ...["top-bar", "controls"].map((id) => document.getElementById(id)!.classList.contains("dismissed")),
      ];
    });
  const page = await enter();
  const usual = await look(page);
  await page.evaluate("loadProject('veiled')");
  const changed = await look(page);
  expect(changed.filter((value, index) => value === usual[index])).toEqual([]);
  await page.evaluate("loadProject('ticking')");
  expect(await look(page)).toEqual(usual);
});
