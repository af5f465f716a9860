/*
 * Checks that pages sharing one transport show the same score time through play, pause, jumps,
 * lost connections, a restarted server and a closed page. Pages are read at slightly different
 * moments, so their score times are first carried to one common moment and then compared, with
 * retries. Alongside this, the notes heard by outside software are counted to show that none is
 * sent twice. Each test has its own stage, so the list of heard notes starts afresh.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, openStage, type Stage, writeTicking } from "../stage.ts";

const DEMO = "?project=demo-osc-send";
/** A hundredth of a second of score time. */
const IN_STEP_MS = 10;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** Score time of each page at one and the same moment, by the clock of the machine they share. */
async function scoreTimes(pages: readonly Page[]): Promise<number[]> {
  // Carries each reading back or forward to the moment of the first page. If the first stands at
  // 5000 ms at moment 1000 and another at 5020 ms at moment 1020, with rate 1, the second becomes
  // 5020 - 20 = 5000, and the two are in step.
  const seen = await Promise.all(pages.map(lookAfterFrame));
  const moment = seen[0]!.at;
  return seen.map(({ at, scoreMs, rate }) => scoreMs + (moment - at) * rate);
}

/** Where a page stands, and for which moment that holds. */
function lookAfterFrame(page: Page): Promise<{ at: number; scoreMs: number; rate: number }> {
  return page.evaluate(async () => {
    // A timeout set within a frame callback runs after that frame's callbacks, so the frame time
    // and the score time read below belong to the same finished frame.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const read = (name: string) => Number(Reflect.get(globalThis, name));
    // Adding timeOrigin turns a time counted from page load into one that can be compared between
    // pages. The rate is 0 while paused, since false reads as 0, so a standing page is not carried
    // forward.
    return {
      at: performance.timeOrigin + read("lastAnimationFrameTime"),
      scoreMs: read("elapsedTime"),
      rate: read("isPlaying") * read("speedMultiplier"),
    };
  });
}

async function expectInStep(pages: readonly Page[]): Promise<number> {
  // Kept outside the retries, so that the time returned comes from the attempt that passed.
  let times: number[] = [];
  await vi.waitFor(
    async () => {
      times = await scoreTimes(pages);
      expect(Math.max(...times) - Math.min(...times)).toBeLessThan(IN_STEP_MS);
    },
    { timeout: 15_000, interval: 100 },
  );
  return times[0]!;
}

const isPlaying = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "isPlaying"));
const ready = (page: Page) => page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));

test("two screens of different size follow one transport, and each cue reaches outside software once", async () => {
  const laptop = await stage.open(DEMO, { width: 1440, height: 900 });
  const phone = await stage.open(DEMO, { width: 390, height: 844 });
  const both = [laptop, phone];
  await Promise.all(both.map(ready));

  await laptop.click("#toggle-button");
  await vi.waitFor(async () => expect(await Promise.all(both.map(isPlaying))).toEqual([true, true]));
  await expectInStep(both);
  await vi.waitFor(() => expect(stage.heard.length).toBeGreaterThanOrEqual(2), { timeout: 15_000 });

  await phone.evaluate(() => Reflect.get(globalThis, "pausePlayback")());
  await vi.waitFor(async () => expect(await Promise.all(both.map(isPlaying))).toEqual([false, false]));
  // Read only after both pages have stopped, to give the jump below a fixed starting point.
  const paused = await expectInStep(both);

  await laptop.click("#forward-button");
  // A precision of -1 allows less than 5 ms either way. Paused at 4000, the pages must agree on a
  // time between 4245 and 4255.
  await vi.waitFor(async () => expect(await expectInStep(both)).toBeCloseTo(paused + 250, -1));

  // Takes the messages that end in 1 and joins their arguments to text. A message sent by both
  // pages would appear twice in the list but once in the set.
  const notes = stage.heard.filter(({ args }) => args.at(-1) === 1);
  expect(new Set(notes.map(({ args }) => args.join())).size).toBe(notes.length);
});

async function secondsPlayed(page: Page): Promise<number> {
  // The clock shows minutes and seconds, so "1:05" gives 65.
  const [minutes, seconds] = (await page.locator("#transport-time").innerText()).split(":").map(Number);
  return minutes! * 60 + seconds!;
}

/** The notes that outside software heard, by number. */
const ticks = () => stage.heard.map(({ args }) => args[1]);

test("the room outlives its server and its leader: everybody is back in step, and no note comes twice", async () => {
  await writeTicking(stage.projectsDir, 40);
  const pages = await Promise.all([1, 2, 3].map(() => stage.open("?project=ticking")));
  await Promise.all(pages.map(ready));
  await pages[0]!.click("#toggle-button");
  const began = performance.now();
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(3), { timeout: 10_000 });

  await stage.restartServer(500);
  await vi.waitFor(async () => expect(await Promise.all(pages.map(isPlaying))).toEqual([true, true, true]));
  // Counting from here proves that new notes come after the restart. Notes from before it cannot
  // satisfy the check.
  const before = ticks().length;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(before + 3), { timeout: 15_000 });
  // The score must have gone on while the server was away. Two seconds are allowed for the delay
  // at the start and for a clock that shows whole seconds: after 12 s performed, it must show more
  // than 10.
  const performed = (performance.now() - began) / 1000;
  expect(await secondsPlayed(pages[1]!)).toBeGreaterThan(performed - 2);

  // This page pressed play, so the others must carry on the transport and the notes without it.
  await pages[0]!.close();
  const rest = pages.slice(1);
  await expectInStep(rest);
  const after = ticks().length;
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(after + 3), { timeout: 10_000 });

  // Holds only if the notes are free of repeats and already in rising order: 1, 2, 2, 3 would be
  // compared with 1, 2, 3. Sorting by number matters, as text order would put 10 before 2.
  expect(ticks()).toEqual([...new Set(ticks())].sort((a, b) => Number(a) - Number(b)));
});

test("a page whose line goes dead plays on, and is back in step once it is whole", async () => {
  await writeTicking(stage.projectsDir, 60);
  const cable = await stage.layCable();
  const laptop = await stage.open("?project=ticking");
  const tablet = await stage.open("?project=ticking", { port: cable.port });
  const both = [laptop, tablet];
  await Promise.all(both.map(ready));
  await laptop.click("#toggle-button");
  await vi.waitFor(async () => expect(await isPlaying(tablet)).toBe(true));

  cable.cut();
  // The tablet is cut off and cannot hear of this rewind. It plays on from its old place, well
  // away from the laptop, so being in step after the mend means it has taken over the new time.
  await laptop.click("#rewind-to-zero-button");
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(6), { timeout: 10_000 });
  expect(await isPlaying(tablet)).toBe(true);
  cable.mend();
  await expectInStep(both);
});

test("a score that is opened after a concert stands at its start, even if its line comes late", async () => {
  await writeTicking(stage.projectsDir, 60);
  const first = await stage.open("?project=ticking");
  await ready(first);
  await first.click("#toggle-button");
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(1), { timeout: 10_000 });
  await first.close();
  // Until then, it may be back after a reload.
  await new Promise((resolve) => setTimeout(resolve, 10_500));

  // Opened without a project first, so that the route below is in place before the score is asked
  // for.
  const next = await stage.open("");
  const heard = ticks().length;
  // Holds back the config request until the score has loaded, which forces the late order that
  // this test is about.
  await next.route("**/config", async (route) => {
    await ready(next);
    await route.continue();
  });
  await next.goto(`${stage.address}?project=ticking`);
  await next.waitForFunction(() => Reflect.get(globalThis, "socket")?.readyState === WebSocket.OPEN);
  // A wrong start would need time to show. Polling would not help here, since the state is already
  // right at the beginning.
  await next.waitForTimeout(1500);
  expect([await isPlaying(next), await scoreTimes([next]), ticks().length]).toEqual([false, [0], heard]);
});

test("a score that runs from right to left begins at its right end, and a latecomer falls in", async () => {
  await writeTicking(stage.projectsDir, 60, { scrollDirection: "rtl" });
  const first = await stage.open("?project=ticking");
  await ready(first);
  // Score time is 0 at the right end too: it counts from where the music begins, not from the left
  // edge.
  await vi.waitFor(async () => expect(await scoreTimes([first])).toEqual([0]));
  await first.click("#toggle-button");
  await vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(2), { timeout: 10_000 });
  const late = await stage.open("?project=ticking", { width: 390, height: 844 });
  await ready(late);
  // More than a second of score time shows that the latecomer joined the running piece, and did
  // not pull the first page back to the start.
  expect(await expectInStep([first, late])).toBeGreaterThan(1000);
  // The highest note stands at the left end.
  expect(ticks().slice(0, 2)).toEqual([60, 59]);
  expect(new Set(ticks()).size).toBe(ticks().length);
});

const BUTTONS = ["toggle", "rewind-to-zero", "rewind", "forward"].map((name) => `#${name}-button`);

test("whatever three performers press at the same time, they end up together", async () => {
  await writeTicking(stage.projectsDir, 120);
  const pages = await Promise.all([1, 2, 3].map(() => stage.open("?project=ticking")));
  await Promise.all(pages.map(ready));
  const controls = [...BUTTONS, "#increaseSpeed", "#decreaseSpeed"];
  for (let round = 0; round < 10; round++) {
    // Gives each page its own fixed walk through the six controls, so a failing run can be
    // repeated. In round 1 the indexes are 2, 4 and 6 % 6 = 0: one page rewinds, one speeds up and
    // one toggles.
    const press = (page: Page, index: number) =>
      page.dispatchEvent(controls[(round * (index + 2) + index) % controls.length]!, "click");
    await Promise.all(pages.map(press));
  }
  const look = (page: Page) =>
    page.evaluate(() => ["isPlaying", "speedMultiplier"].map((name) => Reflect.get(globalThis, name)));
  // Speed and play state must agree first, as pages running at different speeds would soon drift
  // apart again.
  await vi.waitFor(
    async () => {
      const [first, ...others] = await Promise.all(pages.map(look));
      for (const other of others) expect(other).toEqual(first);
    },
    { timeout: 10_000 },
  );
  await expectInStep(pages);
});
