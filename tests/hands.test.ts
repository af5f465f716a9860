/*
 * Moves a score by touch, mouse and keyboard on real pages and checks two things: where the
 * playhead ends, and which notes outside software hears. The score has a note at every hundred
 * units, which sends its number, so a place on the drawing tells which note has to come next. The
 * tests note how many were heard before playing resumes and compare the ones after that, so an
 * extra, missing or doubled note shows.
 */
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
  const page = await stage.open("?project=ticking", { width, height });
  await isWithinReach(page);
  return page;
}

/** The score is there, and nothing of its loading lies over it any more. */
const isWithinReach = (page: Page) =>
  page.waitForFunction(() => document.elementFromPoint(200, 350)?.closest("#scoreContainer"));

/**
 * Reads one of the page's globals as a number; a name that is not there gives NaN.
 */
const read = (page: Page, name: string) => page.evaluate((key) => Number(Reflect.get(globalThis, key)), name);
const playheadOf = (page: Page) => read(page, "playheadX");
/**
 * The second argument of each message is the number of its note, in the order in which they were
 * heard.
 */
const ticks = () => stage.heard.map(({ args }) => Number(args[1]));

/** Fingers on a page's screen, through the browser's own input. */
async function fingersOn(page: Page) {
  const input = await page.context().newCDPSession(page);
  // The id is what links a finger's moves to its press, so it has to stay the same from one call
  // to the next.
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
  // The two are awaited one after the other, so the phone is the first page in the room.
  const [phone, laptop] = [await enter(390, 844), await enter(1440, 900)];
  const finger = await fingersOn(phone);
  const before = await noteOn(phone, 1);
  await finger.press([0, 350, 400]);
  // Thirty moves of 10 px each take the finger from 350 to 50, which is the 300 px expected of the
  // note below.
  for (let x = 340; x >= 50; x -= 10) await finger.move([0, x, 400]);
  await vi.waitFor(async () => expect(await noteOn(phone, 1)).toBeCloseTo(before - 300, 0));

  await finger.lift();
  // The playhead is read only when the page no longer seeks, as it may still change until then.
  await phone.waitForFunction(() => !Reflect.get(globalThis, "isSeeking"));
  const end = await playheadOf(phone);
  // The playhead counts in units of the drawing and the finger in px: at a scale of 0.5, 300 px
  // are 600 units. One px is allowed for rounding.
  expect(end).toBeGreaterThan(299 / (await read(phone, "localScale")));
  await vi.waitFor(async () => expect(await playheadOf(laptop)).toBe(end));
  expect(ticks()).toEqual([]);

  await laptop.click("#toggle-button");
  // The first note past the playhead: 640 gives 7. A playhead right on note 6, at 600, gives 7 as
  // well.
  const next = Math.floor(end / 100) + 1;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(3), { timeout: 10_000 });
  expect(ticks().slice(0, 3)).toEqual([next, next + 1, next + 2]);
});

test("a mouse takes a playing room back, and every note from there on is heard once", async () => {
  // The first page to come is the one that speaks to outside software.
  await enter(390, 844);
  const laptop = await enter(1440, 900);
  await laptop.click("#toggle-button");
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(6), { timeout: 15_000 });

  await laptop.mouse.move(400, 450);
  await laptop.mouse.down();
  // Dragging 1000 px to the right pulls the paper back, so the notes that come afterwards have
  // partly been heard before.
  for (let x = 420; x <= 1400; x += 20) await laptop.mouse.move(x, 450);
  // The count and the place are taken while the button is still down. A note that sounded before
  // the release would come first in the slice below and spoil it.
  const heard = ticks().length;
  const end = await playheadOf(laptop);
  await laptop.waitForTimeout(150);
  await laptop.mouse.up();
  const next = Math.floor(end / 100) + 1;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(heard + 4), { timeout: 15_000 });
  expect(ticks().slice(heard, heard + 4)).toEqual([next, next + 1, next + 2, next + 3]);
});

test("a key held down takes a playing room along, and none of the notes on the way sounds", async () => {
  // A note every tenth of a second: there is always one near.
  await writeTicking(stage.projectsDir, 400, { duration_minutes: 40 / 60 });
  await enter(390, 844);
  const laptop = await enter(1440, 900);
  await laptop.click("#toggle-button");
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(2), { timeout: 15_000 });

  // A moment after the last step, the page plays on.
  await laptop.evaluate(() => {
    // Overwritten at each keydown, so in the end it holds the playhead as it was at the last one.
    const note = () => Reflect.set(globalThis, "takenTo", Reflect.get(globalThis, "playheadX"));
    addEventListener("keydown", note);
  });
  // Pressing a key again without releasing it counts as a repeat, so this and the loop act like
  // one long press: a pause of 400 ms, then a step every 33 ms.
  await laptop.keyboard.down("ArrowRight");
  await laptop.waitForTimeout(400);
  let heard = 0;
  // The count is renewed in the first ten rounds, about a third of a second, and then stands
  // still. A note that sounds in the other thirty would take the place of the first expected one.
  for (let repeat = 0; repeat < 40; repeat++) {
    await laptop.keyboard.down("ArrowRight");
    await laptop.waitForTimeout(33);
    // Until the other page has heard of the second jump, it plays.
    if (repeat < 10) heard = ticks().length;
  }
  await laptop.keyboard.up("ArrowRight");
  const next = Math.floor((await read(laptop, "takenTo")) / 100) + 1;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(heard + 3), { timeout: 15_000 });
  expect(ticks().slice(heard, heard + 3)).toEqual([next, next + 1, next + 2]);
});

/** How far down the drawing a place of the screen lies, from 0 to 1. */
const shareAt = (page: Page, y: number) =>
  page.evaluate((at) => {
    // A share of the height does not depend on the zoom: with the top at 100 and a height of 400,
    // y 300 gives 0.5.
    const { top, height } = document.querySelector("#scoreContainer svg")!.getBoundingClientRect();
    return (at - top) / height;
  }, y);

test("two fingers enlarge the score about themselves, and the one that is left moves nothing", async () => {
  const phone = await enter(390, 844);
  const fingers = await fingersOn(phone);
  const before = await shareAt(phone, 300);
  await fingers.press([0, 200, 250], [1, 200, 350]);
  // The fingers go from 100 px apart to 200, which makes the zoom 2. Their middle stays at 300, so
  // the same share of the drawing has to lie there afterwards.
  for (let out = 5; out <= 50; out += 5) await fingers.move([0, 200, 250 - out], [1, 200, 350 + out]);
  expect(await read(phone, "scoreZoom")).toBeCloseTo(2);
  expect(await shareAt(phone, 300)).toBeCloseTo(before, 2);

  await fingers.lift([1, 200, 400]);
  // The finger that is left goes 140 px to the left, which would take the score along if it
  // counted as a drag.
  for (let x = 180; x >= 60; x -= 20) await fingers.move([0, x, 200]);
  await fingers.lift([0, 60, 200]);
  expect(await playheadOf(phone)).toBe(0);
  await phone.reload();
  await isWithinReach(phone);
  // The page was loaded anew, so the zoom has to have been kept outside its memory.
  expect(await read(phone, "scoreZoom")).toBeCloseTo(2);
});
