import { cp } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;

const bell = {
  id: "aud_bell",
  kind: "audioObject",
  scope: "shared",
  createdAt: 1,
  updatedAt: 1,
  placement: { space: "score", x: 40, y: 60, extent: 100 },
  anchor: { mode: "scroll" },
  trigger: { type: "audio", source: { path: "bell.wav" }, playheadTrigger: true },
};

/** A hall whose list holds one sound. The drawing is 300 mm wide and counts in units of its own. */
beforeEach(async () => {
  stage = await openStage();
  const score = drawing(3000, 300, "").replace("viewBox", 'width="3000" height="300" viewBox');
  await writeProject(stage.projectsDir, "hall", { "score.svg": score }, { duration_minutes: 0.5 });
  await cp("scores/demo-sounds/audio/bell.wav", join(stage.projectsDir, "hall/audio/bell.wav"));
  await list(bell);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const list = (item: object) =>
  fetch(`${stage.address}api/audio-objects/hall`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ version: 1, items: [item] }),
  });

async function enter(options = {}): Promise<Page> {
  const page = await stage.enter("hall", options);
  await page.evaluate(() => {
    const begun: string[] = [];
    Object.assign(globalThis, { begun });
    addEventListener("velmora:audio", (event) => {
      const { uid, state } = (event as CustomEvent).detail;
      if (state === "play") begun.push(uid);
    });
  });
  return page;
}

const begunOn = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "begun") as string[]);
const placesOn = (page: Page) =>
  page.evaluate(() =>
    Array.from(document.querySelectorAll(".vlm-audio-object"), (object) => object.getAttribute("transform")),
  );
const middleOf = async (page: Page, index = 0) => {
  const box = (await page.locator(".vlm-audio-body").nth(index).boundingBox())!;
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
};

test("a sound that one places is on every screen, also after a reload, and all play it", async () => {
  const [ana, ben] = [await enter(), await enter({ width: 740, height: 360, isPhone: true })];
  await vi.waitFor(async () => expect(await placesOn(ben)).toHaveLength(1), 10_000);
  await ana.keyboard.press("Control+e");
  const from = await middleOf(ana);
  await ana.mouse.click(from.x, from.y);
  await ana.keyboard.press("Control+c");
  await ana.mouse.move(from.x + 250, from.y + 50);
  await ana.keyboard.press("Control+v");
  await vi.waitFor(async () => expect(await placesOn(ben)).toHaveLength(2), 10_000);
  const places = await placesOn(ana);
  expect(await placesOn(ben)).toEqual(places);
  const cat = await enter({ width: 820, height: 1180 });
  await ana.reload();
  for (const page of [ana, cat])
    await vi.waitFor(async () => expect(await placesOn(page)).toEqual(places), 10_000);

  await ben.click("#toggle-button");
  for (const page of [ben, cat])
    await vi.waitFor(async () => expect(await begunOn(page)).toHaveLength(2), 20_000);
});

test("a finger plays a sound once on each page, moves and stretches it, and writes with a double tap", async () => {
  const [ana, ben] = [await enter({ width: 740, height: 360, isPhone: true }), await enter()];
  await vi.waitFor(async () => expect(await placesOn(ana)).toHaveLength(1), 10_000);
  const { x, y } = await middleOf(ana);
  await ana.touchscreen.tap(x, y);
  for (const page of [ana, ben])
    await vi.waitFor(async () => expect(await begunOn(page)).toEqual(["trigger-aud_bell"]), 10_000);
  await ana.waitForTimeout(500);
  for (const page of [ana, ben]) expect(await begunOn(page)).toHaveLength(1);

  const input = await ana.context().newCDPSession(ana);
  const drag = async (from: number, to: number) => {
    for (const [type, at] of [
      ["touchStart", from],
      ["touchMove", (from + to) / 2],
      ["touchMove", to],
    ] as const)
      await input.send("Input.dispatchTouchEvent", { type, touchPoints: [{ x: at, y }] });
    await input.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  // A tap beside it opens its fader, and all hear what the finger does there.
  const object = (await ana.locator(".vlm-audio-body").boundingBox())!;
  await ana.touchscreen.tap(object.x - 20, y);
  const track = (await ana.locator(".gain-track").boundingBox())!;
  await ana.touchscreen.tap(track.x + track.width / 2, track.y + track.height / 2);
  const levelOn = (page: Page) => page.locator(".gain-fill").getAttribute("height");
  await vi.waitFor(async () => expect(Number(await levelOn(ben))).toBeCloseTo(60, 0), 10_000);
  await ana.touchscreen.tap(100, 200);

  await ana.tap("#annotation-toggle");
  const widthOn = (page: Page) => page.locator(".vlm-audio-body").getAttribute("width");
  await drag(x, x + 60);
  await vi.waitFor(async () => expect(await placesOn(ben)).not.toEqual(["translate(40, 60)"]), 10_000);
  const { x: left, width } = (await ana.locator(".vlm-audio-body").boundingBox())!;
  // Beside its edge, where the finger hides nothing.
  await drag(left + width + 10, left + width + 60);
  await vi.waitFor(async () => expect(Number(await widthOn(ben))).toBeGreaterThan(120), 10_000);

  for (let tap = 0; tap < 2; tap++) {
    await ana.touchscreen.tap(left - 60, y + 60);
    await ana.waitForTimeout(100);
  }
  await expect.poll(() => ana.locator(".vlm-anno-editor").count()).toBe(1);
});

test("a device whose line has stalled begins nothing that is over elsewhere", async () => {
  const cable = await stage.layCable();
  // A second and a half.
  await list({ ...bell, updatedAt: 2, trigger: { ...bell.trigger, playback: { pitch: 2 } } });
  const [ana, ben] = [await enter(), await enter({ port: cable.port })];
  await vi.waitFor(async () => expect(await placesOn(ben)).toHaveLength(1), 10_000);
  const { x, y } = await middleOf(ana);
  cable.hold();
  await ana.mouse.click(x, y);
  await ana.waitForSelector(".is-sounding");
  await ana.waitForSelector(".is-sounding", { state: "detached" });
  cable.mend();
  await ana.keyboard.press("Control+e");
  await ana.mouse.click(x, y);
  for (const key of ["c", "v"]) await ana.keyboard.press(`Control+${key}`);
  await vi.waitFor(async () => expect(await placesOn(ben)).toHaveLength(2), 10_000);
  await ben.waitForTimeout(500);
  expect(await begunOn(ben)).toEqual([]);
});
