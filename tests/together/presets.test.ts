import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { AS_ONE_MS, closeBrowser, drawing, openStage, type Stage, writeProject } from "../stage.ts";

const SCORE = drawing(
  3000,
  600,
  `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:kite)" x="20" y="100" width="300" height="300" fill="#eee"/>
   <circle id="kite" cx="170" cy="250" r="16"/>
   <rect data-velmora="ui(action:controlXYRecall, preset:calm, dur:0.5)" x="40" y="10" width="10" height="10"/>`,
);

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeProject(stage.projectsDir, "kites", { "score.svg": SCORE }, { duration_minutes: 1 });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** Opens a page, and answers it with all that the room tells it of presets. */
async function enter(keepsPresets = true): Promise<{ page: Page; told: object[] }> {
  const page = await stage.open("");
  if (!keepsPresets) await page.route(/api\/controlxy-presets\?/, (route) => route.abort());
  const told: object[] = [];
  page.on("websocket", (line) =>
    line.on("framereceived", ({ payload }) => {
      if (String(payload).includes('"xy_preset_sync"')) told.push(JSON.parse(String(payload)));
    }),
  );
  await page.goto(`${page.url()}?project=kites`);
  await page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));
  await page.waitForSelector(".controlxy-launcher", { state: "attached" });
  // Who comes into the room later finds the pads as they stand, and hears of no preset.
  await page.waitForFunction("socket?.readyState === 1");
  return { page, told };
}

const presets = (page: Page, task: string) => page.evaluate(`controlXYPresets.${task}`);
const placeOn = (page: Page) =>
  page.evaluate(() => Reflect.get(globalThis, "_controlXYPads").wind.captureState().kite.x as number);

/** When the kite was where, in ms of the machine's clock, until it has arrived. */
const watch = (page: Page, arrival: number) =>
  page.evaluate(async (end) => {
    const track: [at: number, x: number][] = [];
    while (track.at(-1)?.[1] !== end) {
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const at = performance.timeOrigin + Number(Reflect.get(globalThis, "lastAnimationFrameTime"));
      track.push([at, Reflect.get(globalThis, "_controlXYPads").wind.captureState().kite.x]);
    }
    return track;
  }, arrival);

/** When it set out from 0 to 1, by where it is on its way; the middle one of many frames. */
function setOut(track: readonly (readonly [number, number])[], dur: number): number {
  const times = track.filter(([, x]) => x > 0.1 && x < 0.9).map(([at, x]) => at - x * dur);
  expect(times.length).toBeGreaterThan(2);
  return times.sort((one, other) => one - other)[times.length >> 1]!;
}

test("a preset takes everybody's pad along at once, comes back to nobody, and waits for who is late", async () => {
  const [ada, ben] = [await enter(), await enter()];
  await presets(ada.page, `saveFromData("left", { wind: { kite: { x: 0, y: 0.5 } } })`);
  await presets(ada.page, `saveFromData("right", { wind: { kite: { x: 1, y: 0.5 } } })`);
  await presets(ada.page, `recall("left")`);
  await vi.waitFor(async () => expect(await placeOn(ben.page)).toBe(0));

  const tracks = Promise.all([watch(ada.page, 1), watch(ben.page, 1)]);
  await presets(ada.page, `recall("right", { dur: 2, ease: "linear" })`);
  const [here, there] = await tracks;
  expect(Math.abs(setOut(here!, 2000) - setOut(there!, 2000))).toBeLessThan(AS_ONE_MS);
  expect([await placeOn(ada.page), await placeOn(ben.page)]).toEqual([1, 1]);
  expect([ada.told.length, ben.told.length]).toEqual([0, 2]);

  const eva = await enter();
  await vi.waitFor(async () => expect(await placeOn(eva.page)).toBe(1));

  // The same tablet finds its presets again, also without a name of its own.
  await ada.page.reload();
  await ada.page.waitForSelector(".controlxy-launcher", { state: "attached" });
  expect(await presets(ada.page, "list()")).toEqual(["left", "right"]);
});

test("a preset that a cue recalls on every page moves each once, also where nobody has kept it", async () => {
  const [ada, ben] = [await enter(), await enter()];
  const calm = `saveFromData("calm", { wind: { kite: { x: 0.25, y: 0.5 } } })`;
  await presets(ada.page, calm);
  await presets(ben.page, calm);
  const eva = await enter(false);
  await ada.page.click("#toggle-button");
  for (const { page } of [ada, ben, eva])
    await vi.waitFor(async () => expect(await placeOn(page)).toBe(0.25), { timeout: 15_000 });
  expect(eva.told).toHaveLength(1);
  expect(ada.told.length + ben.told.length).toBe(1);
});
