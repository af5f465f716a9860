/*
 * Opens the pages of a book on several screens of one room and checks that they agree again after
 * a lost connection, a reload, a restart of the server or a jump in the score. look sums up a
 * screen in one text, and expectSame waits until these texts are equal. A screen that enters
 * through a cable can be cut off with hold and brought back with mend.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, isReady, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  const pages = ["a", "b", "c", "d", "e"].map(
    (name) => [`pages/${name}.svg`, drawing(100, 100, `<text x="40" y="70">${name}</text>`)] as const,
  );
  const drawings = { "score.svg": drawing(6000, 100, ""), ...Object.fromEntries(pages) };
  await writeProject(stage.projectsDir, "book", drawings);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (port?: number): Promise<Page> => stage.enter("book", { port });
const hasLostRoom = (page: Page) =>
  page.waitForFunction(() => Reflect.get(globalThis, "socket")?.readyState !== WebSocket.OPEN);
const open = (page: Page, cue: string) =>
  page.evaluate((text) => void Reflect.get(globalThis, "handleCueTrigger")(text), cue);

/** What is to be seen, and by which schedule. */
const look = (page: Page) =>
  page.evaluate(() => {
    const overlay = document.getElementById("singlePage-container")!;
    const shown = overlay.checkVisibility() ? overlay.querySelector("text")?.textContent : "score";
    // Gives texts such as "a 17" or "score undefined". Through the seed, two screens that show the
    // same letter by chance under different schedules still count as different.
    return `${shown} ${Reflect.get(globalThis, "_pageRun")?.sched.seed}`;
  });

async function expectSame(pages: readonly Page[], what = /./): Promise<void> {
  await vi.waitFor(
    async () => {
      // Screens may turn a page at slightly different moments, so the comparison is repeated every
      // 50 ms, for up to 15 seconds, until all agree.
      const [first, ...others] = await Promise.all(pages.map(look));
      expect(first).toMatch(what);
      for (const other of others) expect(other).toBe(first);
    },
    { timeout: 15_000, interval: 50 },
  );
}

test("a device that was away and one that comes late turn the pages with the room", async () => {
  const cable = await stage.layCable();
  const [phone, tablet] = [await enter(), await enter(cable.port)];
  cable.hold();
  await open(phone, "page(Pxrand(a:2, b:2, c:2, d:2, e:2, inf))");
  // By its own playhead, the tablet opens pages of its own.
  await open(tablet, "page(Pxrand(a:2, b:2, c:2, d:2, e:2, inf))");
  await phone.click("#singlePage-countdown");
  const latecomer = await enter();
  await expectSame([phone, latecomer], /^[a-e] \d/);
  // The tablet must have noticed its loss before the cable is mended, so that it has to join the
  // room again.
  await hasLostRoom(tablet);
  cable.mend();
  await expectSame([phone, latecomer, tablet], /^[a-e] \d/);

  await stage.restartServer();
  await phone.waitForTimeout(3000);
  // A screen that enters after the restart must show the same schedule as those that knew it
  // before.
  await expectSame([phone, latecomer, tablet, await enter()], /^[a-e] \d/);
});

test("a screen that is reloaded or away as the room leaves its pages is back at the score", async () => {
  const cable = await stage.layCable();
  const [phone, tablet, laptop] = [await enter(), await enter(cable.port), await enter()];
  await phone.click("#toggle-button");
  await open(phone, "page(a:60)");
  await expectSame([phone, tablet, laptop], /^a/);
  cable.hold();
  // Whoever is impatient reloads once more while the piece still opens.
  await laptop.route(
    "**/score.svg*",
    (route) => void setTimeout(() => void route.continue().catch(() => {}), 500),
  );
  // With commit the call returns as soon as the new document begins, so the second reload can fall
  // into the opening of the piece, which the delayed score prolongs. The catch above is for
  // requests that such a reload has ended.
  await laptop.reload({ waitUntil: "commit" });
  await laptop.waitForFunction("window.currentProject");
  // Left running for now: the phone leaves the pages while this reload is under way.
  const reloading = laptop.reload();
  await phone.evaluate(() => Reflect.get(globalThis, "returnToScrollingScore")());
  await reloading;
  await isReady(laptop);
  await hasLostRoom(tablet);
  cable.mend();
  await expectSame([phone, laptop, tablet], /^score/);
  await vi.waitFor(async () => {
    for (const page of [phone, laptop, tablet]) {
      expect(await page.evaluate(() => Reflect.get(globalThis, "isPlaying"))).toBe(true);
    }
  });
});

test("whoever goes elsewhere in the score takes all screens there at once from the page that they show", async () => {
  const marks = `<text id="rehearsal_A" x="1000" y="50">A</text><text id="rehearsal_B" x="3000" y="50">B</text>`;
  await writeProject(stage.projectsDir, "book", { "score.svg": drawing(6000, 100, marks) });
  const pages = [await enter(), await enter()] as const;
  const place = (page: Page) => page.evaluate(() => Number(Reflect.get(globalThis, "playheadX")));
  // Wrapped in a function so that it runs when its row is reached, not when the table is built.
  const call = (text: string) => () => pages[0].evaluate(text);
  const seekBar = () => pages[0].locator("#seek-bar").fill("80");
  // Each row starts at the second entry and must end at the third. From 995 the next mark is 1000,
  // though just 5 units away; the seek bar at 80 stands for 80 percent of 6000, which is 4800.
  for (const [goThere, from, to] of [
    [call("jumpToNextRehearsalMark()"), 0, 1000],
    [call("jumpToRehearsalMark('B')"), 0, 3000],
    [call("jumpToPreviousRehearsalMark()"), 3000, 1000],
    [call("jumpToNextRehearsalMark()"), 995, 1000],
    [call("handleCueTrigger('nav(jump@B)')"), 0, 3000],
    [call("velmoraSeek.begin(); velmoraSeek.move(4000); velmoraSeek.end()"), 0, 4000],
    [seekBar, 0, 4800],
  ] as const) {
    await pages[0].evaluate(`velmoraSeek.begin(); velmoraSeek.move(${from}); velmoraSeek.end()`);
    await expect.poll(() => place(pages[1])).toBeCloseTo(from, -1);
    await open(pages[0], "page(a:60)");
    await expectSame(pages, /^a/);
    await goThere();
    await expectSame(pages, /^score/);
    for (const page of pages) await expect.poll(() => place(page)).toBeCloseTo(to, -1);
  }
  await expectSame([...pages, await enter()], /^score/);
});
