/*
 * Has several people look at a page beside the score and checks that all screens go there and back
 * together. Each test begins with two pages in the same project, and every question is put to all
 * of them at once, so one screen that lags or strays is enough to fail. Changes are awaited, while
 * things that must not happen are given a second to show themselves.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const SOON = { timeout: 20_000, interval: 50 };

let stage: Stage;
let pages: Page[];
beforeEach(async () => {
  stage = await openStage();
  const drawings = { "score.svg": drawing(6000, 800, ""), "pages/calm.svg": drawing(100, 100, "") };
  await writeProject(stage.projectsDir, "piece", drawings, { duration_minutes: 1 });
  pages = [await enter(), await enter()];
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (): Promise<Page> => stage.enter("piece");

const onPage = () => Promise.all(pages.map((page) => page.isVisible("#singlePage-container")));
const playing = () =>
  Promise.all(pages.map((page) => page.evaluate(() => Reflect.get(globalThis, "isPlaying"))));
/**
 * Built anew at each call, so the expected list grows with the pages that have joined since.
 */
const all = (value: boolean) => pages.map(() => value);

test("whoever looks at a page and leaves it by Escape finds the score as it was: standing, or playing", async () => {
  // The second round continues from the first with the same stage: the late page has stayed, so
  // three pages start to play and a fourth one joins.
  for (const wasPlaying of [false, true]) {
    if (wasPlaying) await pages[0]!.click("#toggle-button");
    await vi.waitFor(async () => expect(await playing()).toEqual(all(wasPlaying)), SOON);
    await pages[1]!.selectOption("#page-select", "calm");
    await vi.waitFor(async () => expect(await onPage()).toEqual(all(true)), SOON);
    // Somebody who comes now goes back with the others.
    const late = await enter();
    pages.push(late);
    await vi.waitFor(async () => expect(await onPage()).toEqual(all(true)), SOON);
    // The one who leaves is the newcomer, who did not see how the score was before, and yet all
    // have to return to that state.
    await late.keyboard.press("Escape");
    await vi.waitFor(async () => expect(await onPage()).toEqual(all(false)), SOON);
    // The score could start or stop a little after the page has gone, so its state is read only
    // after a second.
    await late.waitForTimeout(1000);
    expect(await playing()).toEqual(all(wasPlaying));
  }
});

test("Play on a page brings back the score for everybody, and it plays on", async () => {
  await pages[0]!.selectOption("#page-select", "calm");
  await vi.waitFor(async () => expect(await onPage()).toEqual(all(true)), SOON);
  await pages[1]!.click("#toggle-button");
  // Both answers are checked in one attempt, as they have to be true together.
  await vi.waitFor(
    async () => expect([await onPage(), await playing()]).toEqual([all(false), all(true)]),
    SOON,
  );
});

test("a key in the list of pages turns none before Enter", async () => {
  await pages[0]!.click("#toggle-button");
  await vi.waitFor(async () => expect(await playing()).toEqual(all(true)), SOON);
  await pages[1]!.focus("#page-select");
  // The arrow moves the choice within the list. The page must not turn yet, and the score has to
  // keep playing on both screens.
  await pages[1]!.keyboard.press("ArrowDown");
  await pages[1]!.waitForTimeout(1000);
  expect([await onPage(), await playing()]).toEqual([all(false), all(true)]);
  await pages[1]!.keyboard.press("Enter");
  await vi.waitFor(async () => expect(await onPage()).toEqual(all(true)), SOON);
});
