/*
 * Checks that what a cue hides is shown again when its reason ends: a changed or deleted cue, an
 * undone save, a trial in the editor, a page that is left. Scores are put together from `SHAPES`
 * and written to disk, also while pages show them, so open pages must follow the file. Visibility
 * is polled on every page, because changes reach the screens at different times.
 */
import { writeFile } from "node:fs/promises";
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

const enter = async () => {
  const page = await stage.open("?project=piece");
  // Asks for the loader without its class, attached and not visible, since a loader that has done
  // its work need not be seen.
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
};

/**
 * `dark` hides the lamp, the legend hides itself, and a click on `opener` toggles the legend. The
 * keys are also the names by which `save` leaves a shape out.
 */
const SHAPES = {
  lamp: `<circle id="lamp" cx="500" cy="300" r="50"/>`,
  dark: `<rect id="dark" data-velmora="ui(uid:lamp, visible:false)" x="60" y="300" width="80" height="80"/>`,
  legend: `<g id="legend" data-velmora="ui(uid:legend, visible:false)"><rect x="700" y="300" width="90" height="90"/></g>`,
  button: `<rect id="opener" data-velmora="ui(uid:legend, action:toggle, click:1)" x="200" y="300" width="80" height="80"/>`,
};

test("what a score hides comes and goes with its cue on all screens, and what a performer has opened stays", async () => {
  // Writes the file directly, as another program would, and not through the editor. Without a
  // name, all shapes are in it.
  const save = ({ without }: { without?: keyof typeof SHAPES }) =>
    writeFile(
      join(stage.projectsDir, "piece/score.svg"),
      drawing(
        4000,
        800,
        Object.entries(SHAPES)
          .flatMap(([name, shape]) => (name === without ? [] : shape))
          .join(""),
      ),
    );
  await writeProject(stage.projectsDir, "piece", {}, { duration_minutes: 5 });
  await save({});
  const [composer, player] = [await enter(), await enter()];
  const pages = [composer, player];
  // Gives a function for `expect.poll` to call again and again. It reads `pages` at each call, so
  // a page added later is counted too.
  const isSeen = (id: string) => () => Promise.all(pages.map((page) => page.locator(id).isVisible()));
  const press = async (page: Page, id: string) => {
    // Clicks the screen a little inside the corner of the shape's box, so whatever lies on top
    // there gets the click.
    const { x, y } = (await page.locator(id).boundingBox())!;
    await page.mouse.click(x + 9, y + 9);
  };
  await expect.poll(isSeen("#lamp")).toEqual([false, false]);
  await press(player, "#opener");
  // Opening the legend concerns the performer's own screen; the composer's stays as it was.
  await expect.poll(isSeen("#legend")).toEqual([false, true]);

  await composer.keyboard.press("i");
  await composer.waitForSelector("#dsl-inspector-bar");
  await press(composer, "#dark");
  const saveCue = async (text: string) => {
    await composer.fill("#dsl-inspector textarea", text);
    await composer.click("#dsl-inspector .button--primary");
    await composer.waitForSelector("#dsl-inspector >> text=Saved.");
  };
  // A shape that can be dragged is drawn anew for that.
  await saveCue("ui(uid:lamp, visible:false) drag()");
  // The shape no longer hides anything, so the lamp must appear, though the shape has been
  // replaced since its first cue was applied.
  await saveCue("osc(addr:bell)");
  await expect.poll(isSeen("#lamp")).toEqual([true, true]);
  await composer.click("text=Undo last save");
  await expect.poll(isSeen("#lamp")).toEqual([false, false]);

  // The lamp goes and returns as a new element, which must be hidden again by a cue that has
  // itself not changed.
  await save({ without: "lamp" });
  for (const page of pages) await page.waitForSelector("#lamp", { state: "detached" });
  await save({});
  for (const page of pages) await page.waitForSelector("#lamp", { state: "attached" });
  await expect.poll(isSeen("#lamp")).toEqual([false, false]);
  await save({ without: "dark" });
  await expect.poll(isSeen("#lamp")).toEqual([true, true]);
  // Somebody who comes late must see the present state, without having seen how it came about.
  pages.push(await enter());
  await expect.poll(isSeen("#lamp")).toEqual([true, true, true]);
  // Only the first two pages: the opened legend has outlasted all the saves on the one and is
  // still closed on the other.
  expect((await isSeen("#legend")()).slice(0, 2)).toEqual([false, true]);
});

test("what an author has tried is over once the editor is laid down with nothing to save", async () => {
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": drawing(4000, 800, SHAPES.lamp + SHAPES.dark),
  });
  const composer = await enter();
  const isLampSeen = () => composer.locator("#lamp").isVisible();
  await composer.keyboard.press("i");
  await composer.locator("#dark").click();
  const field = composer.locator("#dsl-inspector textarea");
  // The saved text, to be put back at the end so that the editor has no change to save.
  const written = await field.inputValue();
  await field.fill("osc(addr:bell)");
  await composer.click("#dsl-inspector >> text=Try");
  await expect.poll(isLampSeen).toBe(true);
  const line = composer.locator("#playhead");
  // Measured before the trial, to show that a new opacity leaves the line in its place.
  const place = await line.boundingBox();
  await field.fill("ui('#playhead', opacity:0.3)");
  await composer.click("#dsl-inspector >> text=Try");
  await expect.poll(() => line.evaluate((element) => getComputedStyle(element).opacity)).toBe("0.3");
  expect(await line.boundingBox()).toEqual(place);
  await field.fill(written);
  await composer.click("#dsl-inspector-bar >> text=Done");
  // The trial had brought the lamp out. Nothing was saved, so the score's own cue counts again.
  await expect.poll(isLampSeen).toBe(false);
});

test("what a page hides is there again once it is left", async () => {
  // One of these cues names a part of the page by selector, the other a shape of the score by uid,
  // so both ways are covered.
  const hide = (what: string) => `<rect data-velmora="ui(${what}, visible:false)" width="9" height="9"/>`;
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": drawing(4000, 800, SHAPES.lamp),
    "pages/calm.svg": drawing(400, 400, hide("'#top-bar'") + hide("uid:lamp")),
  });
  const page = await enter();
  // Gives the ids that are still displayed, in this fixed order, so an empty list means that both
  // are hidden.
  const shown = () =>
    page.evaluate(() =>
      ["top-bar", "lamp"].filter((id) => getComputedStyle(document.getElementById(id)!).display !== "none"),
    );
  await page.evaluate(() => {
    // `void` drops the result, so the browser neither waits for it nor has to pass it back to the
    // test.
    void (Reflect.get(globalThis, "handleCueTrigger") as (...how: unknown[]) => unknown)(
      "page(calm)",
      false,
      true,
    );
  });
  await expect.poll(shown).toEqual([]);
  // Leaves the page, which must bring back both what belongs to the score and what belongs to the
  // frame around it.
  await page.keyboard.press("Escape");
  await expect.poll(shown).toEqual(["top-bar", "lamp"]);
});
