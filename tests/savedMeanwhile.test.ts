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

const BEFORE = drawing(4000, 200, `<rect id="before" width="40" height="40"/>`);
/** Of another size: it is opened anew. */
const AFTER = drawing(4001, 200, `<rect id="after" width="40" height="40"/>`);

const enter = async () => {
  const page = await stage.enter("?project=piece");
  await page.waitForSelector("#score #before", { state: "attached" });
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
};
const place = (page: Page) => page.evaluate(() => Number(Reflect.get(globalThis, "playheadX")));
const isDark = (page: Page) => page.evaluate(() => document.documentElement.style.filter.includes("invert"));

test("a screen that its owner has locked stays locked when the score comes anew", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE }, { projectTitle: "Tide" });
  const page = await enter();
  const isLocked = () => page.evaluate("isScreenLocked()").catch(() => null);
  await page.evaluate("lockScreen()");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  await page.waitForSelector("#score #after", { state: "attached" });
  expect(await isLocked()).toBe(true);
  await page.waitForSelector("#lock-project-title:text('Tide')");

  await page.goBack();
  expect(await isLocked()).toBe(true);
  await page.dblclick("#unlock-screen-btn");
  await page.reload();
  expect(await isLocked()).toBe(false);
});

test("a drawing saved while it plays comes to every screen, once it is whole", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE }, { duration_minutes: 1 });
  const pages = [await enter(), await enter()] as const;
  await pages[1].click("#invert-button");
  await pages[0].click("#toggle-button");
  await expect.poll(() => place(pages[1])).toBeGreaterThan(100);

  // Long enough for every page to have looked twice.
  const file = join(stage.projectsDir, "piece/score.svg");
  await writeFile(file, AFTER.slice(0, -20));
  await pages[1].waitForSelector("text=score.svg was saved with a fault");
  const reached = await place(pages[1]);
  expect(await pages[1].locator("#score #before").count()).toBe(1);

  await writeFile(file, AFTER);
  for (const page of pages) await page.waitForSelector("#score #after", { state: "attached" });
  await expect.poll(() => place(pages[1])).toBeGreaterThan(reached);
  expect([await isDark(pages[0]), await isDark(pages[1])]).toEqual([false, true]);
});

test("a shape can be dragged as soon as its cues say so", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE });
  const page = await enter();
  const dragged = BEFORE.replace("<rect", '<rect data-velmora="drag() osc(addr:bell)"');
  await writeFile(join(stage.projectsDir, "piece/score.svg"), dragged);
  await page.waitForSelector("#score #before[data-velmora-drag]", { state: "attached" });
  expect(await page.locator("#score #before").getAttribute("data-velmora")).toBe("osc(addr:bell)");
});

test("a saved score leaves each screen as its performer has set it, in full screen as well", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE });
  const [inWindow, inFullScreen] = [await enter(), await enter()] as const;
  await inFullScreen.click("#fullscreen-button");
  for (const page of [inWindow, inFullScreen]) {
    await page.click("#playhead-toggle-button");
    await page.click("#pin-topbar");
    await page.waitForSelector("#top-bar.dismissed", { state: "attached" });
  }
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  for (const page of [inWindow, inFullScreen]) {
    await page.waitForSelector("#score #after", { state: "attached" });
    await page.waitForSelector("#top-bar.dismissed", { state: "attached" });
    await page.waitForSelector("#playhead-toggle-button[data-state=playhead]");
  }
  expect(await inFullScreen.evaluate(() => document.fullscreenElement !== null)).toBe(true);
});

test("whoever writes, and whatever moves, goes on as a composer moves, adds and removes shapes", async () => {
  const wheel = `<rect id="wheel" x="500" y="90" width="20" height="20" data-velmora="rotate(dur:600, uid:wheel)"/>`;
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": drawing(4000, 200, `<g id="layer"><rect id="before" width="40" height="40"/>${wheel}</g>`),
  });
  const page = await enter();
  await page.click("#annotation-toggle");
  await page.mouse.dblclick(800, 400);
  await page.fill(".note-text", "breathe");
  const wheelBefore = await page.evaluateHandle(() => Reflect.get(globalThis, "velmoraAnimRegistry").wheel);

  const added = `<circle id="added" cx="300" cy="50" r="9" data-velmora="osc(addr:bell)"/>`;
  await writeFile(
    join(stage.projectsDir, "piece/score.svg"),
    drawing(4000, 200, `<g id="layer" opacity="0.9">${added}${wheel}</g>`),
  );
  await page.waitForSelector("#score #layer[opacity='0.9'] #added", { state: "attached" });
  expect(await page.locator("#score #before").count()).toBe(0);
  await page.keyboard.type(" in");
  expect(await page.inputValue(".note-text")).toBe("breathe in");
  expect(await wheelBefore.evaluate(({ cfg }) => cfg._anim !== null && !cfg._stopped)).toBe(true);
  expect(await page.evaluate("cues.map((cue) => cue.id)")).toContain("osc(addr:bell)");

  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  await page.waitForSelector("#score #after", { state: "attached" });
  await page.keyboard.type(", and out");
  expect(await page.inputValue(".note-text")).toBe("breathe in, and out");
});

test("a screen reloaded among the room's pages turns on with the others", async () => {
  const pages = Object.fromEntries(
    ["a", "b", "c"].map((name) => [
      `pages/${name}.svg`,
      drawing(200, 200, `<text y="90">page ${name}</text>`),
    ]),
  );
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE, ...pages });
  const [first, second] = [await enter(), await enter()];
  await first.evaluate(() => {
    const fire = Reflect.get(globalThis, "handleCueTrigger") as (cue: string, ...how: boolean[]) => unknown;
    void fire("page(Pseq(a:4, b:4, c:600))", false, true);
  });
  await second.waitForSelector("text=page a");
  await second.reload();
  for (const page of [first, second]) await page.waitForSelector("text=page c");
});
