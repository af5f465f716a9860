/*
 * Follows pen strokes between screens that show the same project. A laptop is connected directly
 * and a tablet through a cable that can be cut, and a third page joins late. Strokes are compared
 * by their path data, sorted, so that the order of drawing does not count. The steps build on each
 * other: every expected number of strokes includes what the earlier steps have left.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

/** A line that swings down, from a place in the window. */
async function draw(page: Page, x: number, y: number): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Twelve moves make the stroke 120 wide, and the sine keeps it within 20 above or below its
  // start: the first move goes down by about 17, the fifth up by about 19.
  for (let step = 1; step <= 12; step++) await page.mouse.move(x + 10 * step, y + 20 * Math.sin(step));
  await page.mouse.up();
}

/** The courses of all strokes that a page shows, whoever drew first. */
const ink = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll("#velmora-drawing-overlay path")]
      .map((path) => path.getAttribute("d"))
      .sort(),
  );

/**
 * The number has to match exactly, so a stroke that arrives twice fails just as one that is lost.
 */
const showsAsMany = (page: Page, count: number) =>
  vi.waitFor(async () => expect(await ink(page)).toHaveLength(count), { timeout: 15_000 });

test("ink is on every screen, but for what its author keeps, whatever became of lines and pages", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "ink", { "score.svg": drawing(3000, 600, "<rect width='9'/>") });
  const enter = async (options?: Parameters<typeof stage.open>[1]) => {
    const page = await stage.enter("ink", options);
    // Waits until the score is really the topmost thing at that point. A stroke begun earlier
    // could land on whatever still covers it.
    await page.waitForFunction(() => document.elementFromPoint(700, 100)?.closest("#scoreContainer"));
    return page;
  };
  const cable = await stage.layCable();
  const [laptop, tablet] = await Promise.all([
    enter(),
    enter({ port: cable.port, width: 800, height: 1100 }),
  ]);
  for (const page of [laptop, tablet]) await page.keyboard.press("d");

  await Promise.all([draw(laptop, 620, 100), draw(tablet, 420, 800)]);
  await Promise.all([showsAsMany(laptop, 2), showsAsMany(tablet, 2)]);
  expect(await ink(tablet)).toEqual(await ink(laptop));

  // Both draw while they cannot hear each other. After the mending, the two old strokes and the
  // two new ones have to be on both screens.
  cable.cut();
  await draw(tablet, 420, 200);
  await draw(laptop, 620, 200);
  cable.mend();
  // Only the cable was cut and the browser has not noticed being offline, so the event is sent by
  // hand.
  await tablet.evaluate(() => dispatchEvent(new Event("online")));
  await Promise.all([showsAsMany(laptop, 4), showsAsMany(tablet, 4)]);

  // From here on the tablet keeps its strokes to itself. It shows five and the others four, and
  // the fifth has to outlast a reload of the tablet.
  await tablet.click("#draw-share-btn");
  await draw(tablet, 420, 300);
  await showsAsMany(tablet, 5);
  const late = await enter();
  await showsAsMany(late, 4);
  await tablet.reload();
  await showsAsMany(tablet, 5);
  expect(await ink(laptop)).toEqual(await ink(late));

  // Undoing takes one shared stroke away everywhere: four become three on the laptop and the late
  // page, and five become four on the tablet, which still has its own.
  await laptop.keyboard.press("Control+z");
  await Promise.all([showsAsMany(laptop, 3), showsAsMany(late, 3), showsAsMany(tablet, 4)]);
  await stage.close();
});
