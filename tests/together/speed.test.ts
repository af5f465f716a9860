import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "../stage.ts";

afterAll(closeBrowser);

const get = (page: Page, name: string) => page.evaluate((key) => Reflect.get(globalThis, key), name);

/** Notes each turn of the playhead, and when it was through the stretch in which it speeds up. */
async function watchTravel(page: Page): Promise<void> {
  await page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));
  await page.evaluate(() => {
    const directions: number[] = [];
    Object.assign(globalThis, { directions, fastAt: 0 });
    setInterval(() => {
      if (!Reflect.get(globalThis, "fastAt") && Reflect.get(globalThis, "playheadX") >= 500)
        Object.assign(globalThis, { fastAt: performance.timeOrigin + performance.now() });
      const direction = Math.sign(Reflect.get(globalThis, "speedMultiplier"));
      if (directions.at(-1) !== direction) directions.push(direction);
    }, 10);
  });
}

test("every screen speeds up alike, and goes there and back equally often", async () => {
  const stage = await openStage();
  const cue = (x: number, width: number, text: string) =>
    `<rect data-velmora="${text}" x="${x}" y="0" width="${width}" height="50"/>`;
  const cues = [
    cue(100, 400, "speed(3, dur:edge)"),
    cue(600, 2, "speed(1)"),
    cue(700, 2, "speed(-1, loop:2)"),
  ];
  const score = { "score.svg": drawing(1500, 100, cues.join("")) };
  await writeProject(stage.projectsDir, "pace", score, { duration_minutes: 0.25 });
  const pages = await Promise.all([1, 2, 3].map(() => stage.open("?project=pace")));
  await Promise.all(pages.map(watchTravel));

  await pages[0]!.click("#toggle-button");
  await vi.waitFor(
    async () => {
      for (const page of pages) expect(await get(page, "playheadX")).toBeGreaterThan(800);
    },
    { timeout: 30_000, interval: 100 },
  );
  const times = (await Promise.all(pages.map((page) => get(page, "fastAt")))) as number[];
  expect(Math.max(...times) - Math.min(...times)).toBeLessThan(200);
  expect(await Promise.all(pages.map((page) => get(page, "directions")))).toEqual(
    pages.map(() => [1, -1, 1, -1, 1]),
  );
  await stage.close();
});

test("a tempo that performers set holds until they set it back, and beyond a turn the score plays forwards", async () => {
  const stage = await openStage();
  const cue = (x: number, text: string) =>
    `<rect data-velmora="${text}" x="${x}" y="0" width="2" height="50"/>`;
  const content = `${cue(300, "speed(2)")}${cue(900, "speed(-1, loop:2)")}<text id="rehearsal_B" x="1200" y="50">B</text>`;
  const score = { "score.svg": drawing(6000, 400, content) };
  await writeProject(stage.projectsDir, "tempo", score, { duration_minutes: 1 });
  const enter = (size?: { width: number; height: number }) => stage.enter("tempo", size);
  const pages = [await enter(), await enter(), await enter({ width: 390, height: 844 })];
  const speeds = () => Promise.all(pages.map((page) => get(page, "speedMultiplier")));
  const signs = () => Promise.all(pages.map((page) => page.locator("#held-tempo:visible").allInnerTexts()));
  const soon = { timeout: 15_000, interval: 50 };

  for (let step = 0; step < 5; step++) await pages[1]!.click("#decreaseSpeed");
  await vi.waitFor(async () => expect(await speeds()).toEqual([0.5, 0.5, 0.5]), soon);
  await pages[2]!.click("#toggle-button");
  await vi.waitFor(async () => expect(await get(pages[0]!, "playheadX")).toBeGreaterThan(100), soon);
  expect(await speeds()).toEqual([0.5, 0.5, 0.5]);
  await vi.waitFor(async () => expect(await speeds()).toEqual([1, 1, 1]), soon);
  pages.push(await enter());
  await vi.waitFor(async () => expect(await signs()).toEqual(pages.map(() => ["50%"])), soon);
  await stage.restartServer();
  await pages[0]!.waitForTimeout(3000);
  pages.push(await enter());
  await vi.waitFor(async () => expect(await signs()).toEqual(pages.map(() => ["50%"])), soon);

  await pages[3]!.evaluate(() => Reflect.get(globalThis, "jumpToRehearsalMark")("B"));
  await vi.waitFor(async () => {
    for (const page of pages) expect(await get(page, "playheadX")).toBeGreaterThan(1300);
  }, soon);
  await pages[0]!.click("#resetSpeed");
  await vi.waitFor(async () => expect(await speeds()).toEqual([2, 2, 2, 2, 2]), soon);
  expect(await signs()).toEqual(pages.map(() => []));
  await stage.close();
});
