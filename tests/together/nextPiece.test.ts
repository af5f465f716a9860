/*
 * Six pages play one piece to a long pause, then three go on to the next piece while the others
 * stay at rest, and at last the rest follow one by one. The check is that the state of one piece
 * does not leak into the other, and that latecomers join the running piece at the right place.
 * Stage and projects are made once, as a single long test uses them.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "../stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
  // The pause is long, so that pages left in the first piece are still counting down while the
  // next one plays.
  const rest = `<rect data-velmora="pause(dur:60, count:true)" x="100" y="0" width="4" height="50"/>`;
  const minute = { duration_minutes: 1 };
  // The pieces have different speeds, 0.5 and 2, so the speed a page shows also tells whose
  // settings it follows.
  await writeProject(
    stage.projectsDir,
    "first",
    { "score.svg": drawing(6000, 100, rest) },
    { ...minute, defaultPlaybackSpeed: 0.5 },
  );
  await writeProject(
    stage.projectsDir,
    "second",
    { "score.svg": drawing(12_000, 100, "") },
    { ...minute, defaultPlaybackSpeed: 2 },
  );
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

/**
 * Both conditions are needed: a page that changes pieces without reloading could still be marked
 * as loaded from the last one.
 */
const isOpen = (page: Page, name: string) =>
  page.waitForFunction(
    (project) =>
      Reflect.get(globalThis, "_projectLoaded") && Reflect.get(globalThis, "currentProject") === project,
    name,
  );

/** What a performer sees of the transport. */
const look = (page: Page) =>
  page.evaluate(() => {
    const read = (name: string) => Reflect.get(globalThis, name);
    // A missing, hidden or empty clock counts as no countdown.
    const clock = document.getElementById("pause-time");
    return {
      isPlaying: read("isPlaying"),
      speed: read("speedMultiplier"),
      x: Math.round(read("playheadX")),
      moment: performance.timeOrigin + read("lastAnimationFrameTime"),
      isCountingDown: Boolean(clock?.checkVisibility() && clock.textContent),
    };
  });
const lookAt = (pages: readonly Page[]) => Promise.all(pages.map(look));

async function follow(page: Page, name: string): Promise<void> {
  await page.goto(`${stage.address}?project=${name}`);
  await isOpen(page, name);
}

/**
 * Changes the piece inside the running page, where follow loads the page anew. Whatever the last
 * piece left in memory must be cleared by the page itself.
 */
async function choose(page: Page, name: string): Promise<void> {
  await page.evaluate((project) => Reflect.get(globalThis, "openProjectByName")(project), name);
  await isOpen(page, name);
}

test("the next piece begins for those who have opened it while others play the last one, and the rest fall in", async () => {
  const enter = async () => {
    const page = await stage.open("?project=first");
    await isOpen(page, "first");
    return page;
  };
  const pages = await Promise.all([1, 2, 3, 4, 5, 6].map(enter));
  const [resting, next] = [pages.slice(0, 3), pages.slice(3)];
  await pages[0]!.click("#toggle-button");
  const atRest = { isPlaying: false, speed: 0.5, isCountingDown: true };
  await vi.waitFor(async () => expect(await lookAt(pages)).toMatchObject(pages.map(() => atRest)), {
    timeout: 15_000,
    interval: 100,
  });
  // Each page says where it has met the pause, and the room's word on that is still under way.
  await resting[0]!.waitForTimeout(1500);
  // The resting place is taken only after the wait, when the pages have settled on it, because it
  // is later compared exactly.
  const [{ x: restX } = { x: 0 }] = await lookAt(resting);

  await Promise.all([follow(next[0]!, "second"), follow(next[1]!, "second"), choose(next[2]!, "second")]);
  const atStart = { isPlaying: false, speed: 2, x: 0, isCountingDown: false };
  // Longer than any word from the last piece is under way.
  await next[0]!.waitForTimeout(1500);
  expect(await lookAt(next)).toMatchObject(next.map(() => atStart));

  await next[1]!.click("#toggle-button");
  // At 400 units a second, x above 400 means more than a second of playing, so a short twitch at
  // the start does not pass.
  await vi.waitFor(async () => {
    for (const { isPlaying, x } of await lookAt(next)) expect([isPlaying, x > 400]).toEqual([true, true]);
  });
  // Starting the second piece must neither wake those who rest in the first nor move them.
  expect(await lookAt(resting)).toMatchObject(resting.map(() => ({ ...atRest, x: restX })));

  for (const [at, page] of resting.entries()) {
    await (at === 1 ? choose : follow)(page, "second");
    await vi.waitFor(async () => {
      const places = await lookAt([...next, page]);
      expect(places).toMatchObject(places.map(() => ({ isPlaying: true, speed: 2, isCountingDown: false })));
      // No page answers at the same moment as another: at 400 units a second, each says when it was at the start.
      const starts = places.map(({ moment, x }) => moment - x / 0.4);
      // Going back from x to the start makes the pages comparable. A page at 800 at moment 10,000
      // started at 8000, and one at 820 at moment 10,050 did too. Starts may differ by less than
      // 100 ms.
      expect(Math.max(...starts) - Math.min(...starts)).toBeLessThan(100);
    });
    // Those who have not moved on yet must still be resting after each arrival. In the last round
    // nobody is left, and the empty lists match.
    const left = resting.slice(at + 1);
    expect(await lookAt(left)).toMatchObject(left.map(() => atRest));
  }
});
