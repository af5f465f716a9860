/*
 * Opens one piece on two phone-sized pages and checks when the second shares the movement of the
 * first and when it stands still by itself. The playhead's position, read twice with a second
 * between, decides: a page that follows has moved on, one that holds has not.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const SOON = { timeout: 20_000, interval: 50 };

let stage: Stage;
let pages: Page[];
beforeEach(async () => {
  stage = await openStage();
  await writeProject(
    stage.projectsDir,
    "piece",
    { "score.svg": drawing(6000, 800, "") },
    { duration_minutes: 1 },
  );
  pages = [await enter(), await enter()];
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (): Promise<Page> => stage.enter("piece", { width: 390, height: 844, isPhone: true });

const places = () =>
  Promise.all(pages.map((page) => page.evaluate<number>(() => Reflect.get(globalThis, "playheadX"))));

/** How far each screen goes on within a second. */
async function travel(): Promise<number[]> {
  const before = await places();
  await new Promise((resolve) => setTimeout(resolve, 1000));
  return (await places()).map((x, index) => x - before[index]!);
}

test("whoever looks at the connections holds this screen alone, and is with the others again afterwards", async () => {
  await pages[0]!.click("#toggle-button");
  await vi.waitFor(async () => expect(Math.min(...(await places()))).toBeGreaterThan(20), SOON);
  // Clicked by script, so the button need not be visible or within reach on the small screen.
  const press = () => pages[1]!.evaluate(() => document.getElementById("connections-button")!.click());
  await press();
  await pages[1]!.waitForSelector("#connections-view");
  const [others, own] = await travel();
  expect(others).toBeGreaterThan(50);
  expect(own).toBe(0);
  await press();
  await vi.waitFor(async () => {
    const [others, own] = await places();
    // Closeness at one moment does not show that the page is moving again, hence the measurement
    // of both afterwards.
    expect(Math.abs(others! - own!)).toBeLessThan(20);
  }, SOON);
  expect(Math.min(...(await travel()))).toBeGreaterThan(50);
});

test("a device that was set apart in the last rehearsal says so, and leads back to the others", async () => {
  await pages[1]!.evaluate(() => Reflect.get(globalThis, "isolateTransport")());
  // A new page in the same context shares the storage of the old one, so it can know that this
  // device was set apart.
  pages[1] = await pages[1]!.context().newPage();
  await pages[1].goto(`${stage.address}?project=piece`);
  await pages[1].waitForSelector("text=goes its own way");
  await pages[0]!.click("#toggle-button");
  expect((await travel())[1]).toBe(0);
  await pages[1].click("text=Follow the others");
  await vi.waitFor(async () => expect(Math.min(...(await travel()))).toBeGreaterThan(50), SOON);
  expect(await pages[1].isVisible("text=goes its own way")).toBe(false);
});
