import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, openStage, type Stage, writeTicking } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeTicking(stage.projectsDir, 40);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

async function enter(width: number, height: number): Promise<Page> {
  const page = await stage.enter("?project=ticking", { width, height });
  await page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));
  return page;
}

const read = (page: Page, name: string) => page.evaluate((key) => Number(Reflect.get(globalThis, key)), name);
const playheadOf = (page: Page) => read(page, "playheadX");
const ticks = () => stage.heard.map(({ args }) => Number(args[1]));

/** Fingers on a page's screen, through the browser's own input. */
async function fingersOn(page: Page) {
  const input = await page.context().newCDPSession(page);
  const send = (type: "touchStart" | "touchMove" | "touchEnd", points: readonly Finger[]) =>
    input.send("Input.dispatchTouchEvent", { type, touchPoints: points.map(([id, x, y]) => ({ id, x, y })) });
  return {
    press: (...points: Finger[]) => send("touchStart", points),
    move: (...points: Finger[]) => send("touchMove", points),
    lift: (...points: Finger[]) => send("touchEnd", points),
  };
}
type Finger = readonly [id: number, x: number, y: number];

/** Where a note is on the screen, in px. */
const noteOn = (page: Page, number: number) =>
  page.evaluate(
    (at) => document.querySelectorAll("#scoreContainer circle")[at - 1]!.getBoundingClientRect().x,
    number,
  );

test("a finger moves the score like paper, the room follows to where it ends, and no cue fires", async () => {
  const [phone, laptop] = [await enter(390, 844), await enter(1440, 900)];
  const finger = await fingersOn(phone);
  const before = await noteOn(phone, 1);
  await finger.press([0, 350, 400]);
  for (let x = 340; x >= 50; x -= 10) await finger.move([0, x, 400]);
  await vi.waitFor(async () => expect(await noteOn(phone, 1)).toBeCloseTo(before - 300, 0));

  await finger.lift();
  await phone.waitForFunction(() => !Reflect.get(globalThis, "isSeeking"));
  const end = await playheadOf(phone);
  expect(end).toBeGreaterThan(300 / (await read(phone, "localScale")));
  await vi.waitFor(async () => expect(await playheadOf(laptop)).toBe(end));
  expect(ticks()).toEqual([]);

  await laptop.click("#toggle-button");
  const next = Math.floor(end / 100) + 1;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(3), { timeout: 10_000 });
  expect(ticks().slice(0, 3)).toEqual([next, next + 1, next + 2]);
});
