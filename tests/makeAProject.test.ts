/*
 * Goes the ways of people who open, make or mend a project, from the start screen to files on the
 * disk. The tests act as a performer or composer in the browser, and now and then write into the
 * project's folder as another program would. The results are read from the page, from its address
 * and from the files. Each test has a fresh stage, so projects of the same name cannot meet.
 */
import { cp, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, isReady, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const projectOf = (page: Page) => new URL(page.url()).searchParams.get("project");

/**
 * The submenu opens only under the pointer, hence the hover between the two clicks. The menu has
 * to be closed at the start.
 */
async function chooseInMenu(page: Page, menu: string, entry: string): Promise<void> {
  await page.click("#hamburger-dropdown > button");
  await page.hover(`text=${menu}`);
  await page.click(`text=${entry}`);
}
const chooseInFileMenu = (page: Page, entry: string) => chooseInMenu(page, "File", entry);

test("a first visit plays a piece with one click", async () => {
  const page = await stage.open("", { width: 390, height: 844 });
  await page.click(".splash-project");
  await isReady(page);
  expect(projectOf(page)).toBe("demo-first-steps");
  expect(await page.isVisible("#toggle-button")).toBe(true);
});

test("a performer who waits at the start screen is offered what the others open", async () => {
  // This page is open before the composer's, so the offer has to reach a start screen that is
  // already showing its list.
  const waiting = await stage.open("");
  await waiting.waitForSelector(".splash-project");
  const composer = await stage.open("?project=demo-motion");
  await waiting.click(".splash-project:has-text('Open in the room')");
  await isReady(waiting);
  expect(projectOf(waiting)).toBe(projectOf(composer));
});

test("a performer finds the next piece while the last one shows films and words, and panels are open", async () => {
  // Both cues stand at 60, so the words and the film appear together soon after the start. The
  // film of 300 by 500 fills much of a window 390 wide.
  const cue = (text: string) => `<rect data-velmora="${text}" x="60" y="0" width="4" height="50"/>`;
  const content = [
    cue("text(pick:'Sing', dur:60)"),
    cue("video(file:sea.webm, size:300x500, center:1, loop:0)"),
  ];
  await writeProject(
    stage.projectsDir,
    "tide",
    { "score.svg": drawing(6000, 400, content.join("")) },
    { duration_minutes: 1 },
  );
  // The source is relative to the working directory, so the tests have to be run from the root of
  // the repository. The copy creates the folder for videos if it is not there.
  await cp("client/cues/video/twoSeconds.webm", join(stage.projectsDir, "tide/video/sea.webm"));
  const page = await stage.open("?project=tide", { width: 390, height: 844 });
  await isReady(page);
  await chooseInMenu(page, "Tools", "Fader positions");
  await page.click("#toggle-button");
  await page.waitForSelector(".cue-video");
  await page.click("#hamburger-dropdown > button");
  await page.click('[data-value="splash"]');
  // A click waits until nothing else lies over its target. A film, a text or a panel left above
  // the start screen would use up the five seconds and fail here.
  await page.click(".splash-project:has-text('In motion')", { timeout: 5000 });
  await page.waitForFunction(() => Reflect.get(globalThis, "currentProject") === "demo-motion");
});

test("an address that leads nowhere says so and offers other pieces", async () => {
  const page = await stage.open("?project=gone");
  await page.waitForSelector("text=There is no “gone” on this server");
  // The loader counts as hidden once it has lost its class, so the wait must ask for its presence
  // and not for its visibility.
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  await page.click(".splash-project");
  await page.waitForSelector("#splash", { state: "hidden" });
});

test("a composer makes a project, keeps a version and goes back to it", async () => {
  // Umlaut, space, ampersand and brackets have to survive both the address, where an ampersand
  // separates values, and the name of the folder.
  const name = "Nächte & (Tage)";
  const page = await stage.open("");
  await page.click("#new-project-btn");
  await page.keyboard.type(name);
  await page.keyboard.press("Enter");
  await page.click("#inkscape-hint-ok");
  expect(projectOf(page)).toBe(name);

  await chooseInFileMenu(page, "Score Versions…");
  await page.fill("#ver-label", "first");
  await page.click("#ver-save");
  await page.waitForSelector(".version-row");
  const file = join(stage.projectsDir, name, "score.svg");
  const first = await readFile(file, "utf8");
  const spoilt = first.replace("New score", "Spoilt score");
  await page.click("#ver-close");
  await writeFile(file, spoilt);
  // The change from outside has to arrive in the open page first. Otherwise going back to the
  // version could meet the drawing from before.
  await page.getByText("Spoilt score").first().waitFor({ state: "attached" });

  await chooseInFileMenu(page, "Score Versions…");
  await page.click(".version-row button");
  // Going back loads the page anew. The wait for it starts before the click, and the file is read
  // only afterwards.
  await Promise.all([page.waitForEvent("load"), page.click("#velmora-question .button--primary")]);
  expect(await readFile(file, "utf8")).toBe(first);
});

test("a drawing from another folder becomes a project, and its composer reads where to draw on", async () => {
  const page = await stage.open("");
  await page.click("#import-project-btn");
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.click("text=Choose files…")]);
  const score = drawing(1000, 100, "");
  // The drawing exists only in memory, so the path that the dialog shows below must be that of the
  // copy in the new project.
  await chooser.setFiles({ name: "Trio.svg", mimeType: "image/svg+xml", buffer: Buffer.from(score) });
  await page.keyboard.press("Enter");
  const place = await page.textContent("#inkscape-hint-dialog.visible code");
  expect(await readFile(place!, "utf8")).toBe(score);
  // A minute in milliseconds, though neither the drawing nor the test names a duration.
  expect(await page.evaluate(() => Reflect.get(globalThis, "duration"))).toBe(60_000);
  expect(projectOf(page)).toBe("Trio");
});

test("a composer reads which picture is missing, puts it into its folder and sees it on coming back", async () => {
  const score = drawing(
    1000,
    100,
    `<rect data-velmora="image(src:moon.svg)" x="300" width="50" height="50"/>`,
  );
  await writeProject(stage.projectsDir, "Night", { "score.svg": score });
  const page = await stage.open("?project=Night");
  await page.waitForSelector("text=“moon.svg” is not in the folder images");
  const picture = page.locator(".velmora-image > image");
  expect(await picture.isVisible()).toBe(false);
  // Adds the picture to the project that is already open. The score is not written again.
  await writeProject(stage.projectsDir, "Night", { "images/moon.svg": drawing(10, 10, "") });
  // Stands for the composer's return from another window, and the picture has to appear without a
  // reload.
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await picture.waitFor();
});

test("a folder with nothing but a page is a piece", async () => {
  // There is no score.svg here. The lamp is drawn only on the page, so seeing it means that the
  // page was opened in place of a score.
  await writeProject(stage.projectsDir, "Quay", {
    "pages/desk.svg": drawing(100, 100, `<circle id="lamp" r="9"/>`),
  });
  const page = await stage.open("?project=Quay");
  await page.waitForSelector("#lamp");
});
