/*
 * Runs a project called "piece" on several browser pages of one stage and checks that going back
 * to the start holds for all of them. Each test writes its own score, opens pages on it, starts it
 * on one page and compares what the pages show or what the stage has heard. Most results travel
 * from one page to another, so they are polled instead of read once. The stage is new for each
 * test, while the browser stays open until the last one is done.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, pressInTurn, type Stage, writeProject } from "./stage.ts";

const SOON = { timeout: 20_000, interval: 50 };

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** A score of 100 units a second, as high as a window shows at its own size. */
async function writeScore(content: string, others: Readonly<Record<string, string>> = {}): Promise<void> {
  // 6000 units in the one minute given below make 100 units a second, so shapes 60 units apart are
  // 0.6 s apart.
  const score = drawing(6000, 800, content);
  await writeProject(stage.projectsDir, "piece", { "score.svg": score, ...others }, { duration_minutes: 1 });
}

const enter = (options = {}): Promise<Page> => stage.enter("piece", options);

/**
 * Takes the page last, so that it can be handed to everyone. isVisible answers at once without
 * waiting, which is why callers poll.
 */
const isSeen = (id: string) => (page: Page) => page.locator(id).isVisible();
/**
 * Answers stand in the order of the pages, whichever page replies first.
 */
const everyone = <T>(pages: readonly Page[], ask: (page: Page) => Promise<T>) => Promise.all(pages.map(ask));

test("a piece that begins at its left edge begins with its first sound, whoever starts it", async () => {
  const cue = (x: number, name: string) =>
    `<rect data-velmora="osc(addr:${name})" x="${x}" y="300" width="40" height="40"/>`;
  await writeScore(cue(0, "first") + cue(60, "second") + cue(120, "third"));
  const devices = [await enter({ width: 1280, height: 800 }), await enter({ width: 390, height: 844 })];
  for (const page of devices) {
    // The stage collects the sounds of all devices in one list. Without this mark the second round
    // would find the first three sounds as well.
    const before = stage.heard.length;
    await page.click("#rewind-to-zero-button");
    await pressInTurn(() => page.click("#toggle-button"));
    await vi.waitFor(
      () =>
        expect(stage.heard.slice(before).map(({ address }) => address)).toEqual([
          "/velmora/first",
          "/velmora/second",
          "/velmora/third",
        ]),
      SOON,
    );
    // A second press undoes the first, so the next device's press starts the piece instead of
    // stopping it.
    await page.click("#toggle-button");
  }
});

test("endless pages are left on all screens, and nobody finds them who comes later", async () => {
  await writeScore(
    `<rect data-velmora="page(Pseq(calm:0.5, wind:0.5, inf))" x="60" y="300" width="40" height="40"/>`,
    { "pages/calm.svg": drawing(100, 100, ""), "pages/wind.svg": drawing(100, 100, "") },
  );
  const pages = [await enter(), await enter()];
  await pages[0]!.click("#toggle-button");
  const isPage = isSeen("#singlePage-container");
  await vi.waitFor(async () => expect(await everyone(pages, isPage)).toEqual([true, true]), SOON);
  // Calls click inside the page, which reaches the button even if something lies over it.
  // Playwright's own click would wait until the button is uncovered.
  await pages[1]!.evaluate(() => document.getElementById("rewind-to-zero-button")!.click());
  await vi.waitFor(async () => expect(await everyone(pages, isPage)).toEqual([false, false]), SOON);
  pages.push(await enter());
  // The absence of a page would hold at once even if it were about to appear, so it gets a second
  // to do so.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(await everyone(pages, isPage)).toEqual([false, false, false]);
});

test("what the score hides on its way is there again at the start, and at the next opening", async () => {
  await writeScore(
    `<circle id="lamp" cx="500" cy="100" r="50"/>
    <rect data-velmora="ui(uid:lamp, visible:false, trig:playhead)" x="60" y="300" width="9" height="9"/>
    <rect data-velmora="ui('#controls', visible:false, trig:playhead)" x="60" y="400" width="9" height="9"/>`,
    { "ui-state.json": `{ "lamp": { "visible": false } }` },
  );
  const pages = [await enter(), await enter({ width: 390, height: 844, isPhone: true })];
  // One row for the lamp and one for the controls, with a column for each page.
  const look = async () => [
    await everyone(pages, isSeen("#lamp")),
    await everyone(pages, isSeen("#controls")),
  ];
  // The stored state says that the lamp is hidden, and yet it has to be seen on opening.
  expect((await look()).flat()).not.toContain(false);
  await pages[0]!.click("#toggle-button");
  await vi.waitFor(
    async () =>
      expect(await look()).toEqual([
        [false, false],
        [false, false],
      ]),
    SOON,
  );
  pages.push(await enter());
  await vi.waitFor(async () => expect((await look()).flat()).not.toContain(true), SOON);

  // A finger finds the way back to the buttons.
  const phone = pages[1]!;
  await vi.waitFor(async () => {
    await phone.touchscreen.tap(195, 800);
    await phone.waitForTimeout(100);
    await phone.touchscreen.tap(195, 800);
    // On a busy machine, two taps may be too far apart.
    await phone.locator("#controls").waitFor({ timeout: 500 });
  });
  await phone.tap("#toggle-button");
  await phone.waitForTimeout(1500);
  await phone.tap("#rewind-to-zero-button");
  await vi.waitFor(async () => expect((await look()).flat()).not.toContain(false), SOON);
});

test("a score that glides on from a swipe gives way to whoever goes back to the start", async () => {
  await writeScore("");
  const [swiper, conductor] = [await enter(), await enter()] as const;
  const place = (page: Page) => page.evaluate(() => Number(Reflect.get(globalThis, "playheadX")));
  await conductor.click("#rewind-to-zero-button");
  const start = await place(conductor);
  // Throws if the score does not glide after the release, so that the loop below can repeat the
  // whole swipe.
  const swipe = async () => {
    await swiper.mouse.move(1100, 300);
    await swiper.mouse.down();
    for (let x = 1050; x >= 300; x -= 50) await swiper.mouse.move(x, 300);
    await swiper.mouse.up();
    const thrownAt = await place(swiper);
    // Without a hand on it, the score has to gain more than 50 within a second. That proves a
    // glide and not just a drag.
    await vi.waitFor(async () => expect(await place(swiper)).toBeGreaterThan(thrownAt + 50), 1000);
  };
  for (let time = 0; time < 3; time++) {
    // A busy machine may move the mouse too slowly to throw anything.
    await vi.waitFor(swipe);
    await conductor.click("#rewind-to-zero-button");
    // Longer than it would have glided.
    await swiper.waitForTimeout(2500);
    // Had the glide gone on, the swiper would be past the start, or would have taken the conductor
    // along.
    expect(await everyone([swiper, conductor], place)).toEqual([start, start]);
  }
});
