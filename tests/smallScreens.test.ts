/*
 * Checks the layout on small devices and the dark look of a transport window, each in a real
 * browser page on a fresh stage. The phone test opens the start page and then a project, and has
 * `buttonsOutOfReach` name each visible button that is too small or lies beyond the window. The
 * dark test judges a single pixel of a screenshot, so it sees what is painted and not which styles
 * are set.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, openStage, type Stage, writeTicking } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeTicking(stage.projectsDir, 4);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

test.each([
  [320, 568],
  [667, 375],
])("a phone of %i × %i px brings every button within a finger's reach", async (width, height) => {
  const phone = { width, height, isPhone: true };
  const start = await stage.open("", phone);
  await start.waitForSelector("#splash h1");
  const title = await start.locator("#splash h1").boundingBox();
  expect(title!.y).toBeGreaterThan(40);

  const page = await stage.open("?project=ticking", phone);
  // Waits until nothing lies over the score at this point, since a cover on top would be the
  // element found there.
  await page.waitForFunction(() => document.elementFromPoint(100, 150)?.closest("#scoreContainer"));
  // The buttons of modules come one after the other, as the modules do.
  await page.evaluate(async () => {
    for (const part of document.querySelectorAll("[data-needs]")) {
      part.removeAttribute("data-needs");
      await new Promise(requestAnimationFrame);
    }
  });
  // Polled, because buttons may still be arriving after the last attribute is gone. The menu
  // opened next is measured just once.
  await expect.poll(() => buttonsOutOfReach(page)).toEqual([]);
  await page.click("#controls .bar-more > button");
  expect(await buttonsOutOfReach(page)).toEqual([]);
});

test("a window of the transport is dark on a device that shows its scores in the dark", async () => {
  const page = await stage.open("?view=transport");
  // Storage belongs to an origin, so the page must be open before the setting can be written, and
  // is loaded again to start with it.
  await page.evaluate(() => localStorage.setItem("velmora-dark-mode", "true"));
  await page.reload();
  await page.waitForSelector("#toggle-button");
  const corner = await page.screenshot({ clip: { x: 0, y: 0, width: 1, height: 1 } });
  const color = await page.evaluate(async (png) => {
    const picture = new Image();
    picture.src = `data:image/png;base64,${png}`;
    await picture.decode();
    const pen = new OffscreenCanvas(1, 1).getContext("2d")!;
    pen.drawImage(picture, 0, 0);
    return [...pen.getImageData(0, 0, 1, 1).data];
  }, corner.toString("base64"));
  expect(color).toEqual([0, 0, 0, 255]);
});

const buttonsOutOfReach = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>(":is(#top-bar, #controls) :is(button, select)")]
      .filter((button) => button.checkVisibility({ visibilityProperty: true }))
      .filter((button) => {
        const { left, top, right, bottom } = button.getBoundingClientRect();
        // In CSS px: a button of 44 × 24 fails by its height, one of 40 × 28 just passes.
        const isTooSmall = right - left < 40 || bottom - top < 28;
        return isTooSmall || left < 0 || top < 0 || right > innerWidth || bottom > innerHeight;
      })
      .map(({ id, title }) => id || title),
  );
