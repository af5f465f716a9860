import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, openStage, writeTicking } from "./stage.ts";

afterAll(closeBrowser);

const STANDSTILL_MS = 2500;

const beBusy = (page: Page) =>
  page.evaluate((ms) => {
    const end = performance.now() + ms;
    while (performance.now() < end);
  }, STANDSTILL_MS);

/** All threads of the page stand still, as in a device that sleeps. */
async function sleep(page: Page): Promise<void> {
  const inspector = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await inspector.send("SystemInfo.getProcessInfo");
  const pages = processInfo.filter(({ type }) => type === "renderer");
  for (const { id } of pages) process.kill(id, "SIGSTOP");
  await new Promise((resolve) => setTimeout(resolve, STANDSTILL_MS));
  for (const { id } of pages) process.kill(id, "SIGCONT");
}

/** What lies in the midst of the standstill. */
const MISSED = [5, 6, 7];

test.each([
  ["was busy for seconds sends what it has missed, late and in order", beBusy, MISSED],
  ["has slept sends nothing of what the others have played meanwhile", sleep, []],
])("a page that %s", async (_, standStill, sent) => {
  const stage = await openStage();
  await writeTicking(stage.projectsDir, 120);
  const page = await stage.enter("?project=ticking");
  await page.waitForFunction("_projectLoaded");
  await page.click("#toggle-button");
  const ticks = () => stage.heard.map(({ args }) => Number(args[1]));
  await vi.waitFor(() => expect(ticks()).toContain(3), { timeout: 10_000, interval: 10 });
  await standStill(page);
  await vi.waitFor(() => expect(ticks()).toContain(12), { timeout: 10_000 });
  expect(ticks().filter((tick) => MISSED.includes(tick))).toEqual(sent);
  expect(ticks()).toEqual(ticks().toSorted((a, b) => a - b));
  await stage.close();
});
