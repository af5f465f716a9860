/*
 * Saves a changed score over the one that open pages are showing, and checks that playhead,
 * playback and cues carry on at the same shapes. Each test has a fresh stage and writes its own
 * first version of the project. save replaces the drawing on disk, comes waits until a page shows
 * the version with a given viewBox, and the outcome is read from where the playhead stands among
 * the shapes or from the numbered cues that reached the stage.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** A score of 100 units a second with a shape every 100 units, in numbers `unit` times as large. */
function score(width: number, { unit = 1, left = 0 } = {}): string {
  const shapes = Array.from(
    { length: 60 },
    (_, at) => `<rect id="at${at}" x="${at * 100 * unit}" width="${9 * unit}" height="${40 * unit}"/>`,
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${[left, 0, width, 800].map((each) => each * unit).join(" ")}">${shapes.join("")}</svg>`;
}

const save = (text: string) => writeFile(join(stage.projectsDir, "piece/score.svg"), text);

const enter = () => stage.enter("piece");

/** Where the playhead line stands among the shapes, in units of the first drawing. */
const shapeAtPlayhead = (page: Page) =>
  page.evaluate(() => {
    const leftOf = (id: string) => document.getElementById(id)!.getBoundingClientRect().left;
    // at0 and at50 are 5000 units apart in the first drawing, which makes the result independent
    // of zoom, scroll and viewBox. With at0 at -300 px, at50 at 700 px and the line at 0 px it is
    // 300 / 1000 * 5000 = 1500.
    const [first, last] = [leftOf("at0"), leftOf("at50")];
    const line = document.getElementById("playhead")!.getBoundingClientRect();
    return ((line.left + line.width / 2 - first) / (last - first)) * 5000;
  });

/**
 * The playhead lands on the middle of the shape, 4.5 units after its left edge, hence 2004.5 for
 * at20 below.
 */
const goTo = (page: Page, id: string) =>
  page.evaluate((mark) => Reflect.get(globalThis, "jumpToRehearsalMark")(mark), id);

const isPlaying = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "isPlaying"));

/**
 * The viewBox tells the new drawing from the old, so a version waited for here must differ in it
 * from the one before.
 */
const comes = (page: Page, viewBox: string) =>
  page.waitForFunction(
    (box) =>
      Reflect.get(globalThis, "_projectLoaded") &&
      document.querySelector("#score")?.getAttribute("viewBox") === box,
    viewBox,
  );

/**
 * A page with its preferences open puts off the new drawing until they are closed; two tests use
 * this to keep one page behind.
 */
const openPreferences = async (page: Page) => {
  await page.click("#hamburger-dropdown > button");
  await page.click('[data-value="preferences"]');
};

test.each([1, 2])("%i screen(s) play on at the same shapes when the score gets longer", async (count) => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(6000) }, { duration_minutes: 1 });
  const pages = await Promise.all(Array.from({ length: count }, enter));
  await goTo(pages[0]!, "at15");
  await pages[0]!.click("#toggle-button");
  await expect.poll(() => shapeAtPlayhead(pages[0]!)).toBeGreaterThan(1600);
  const [before, began] = [await shapeAtPlayhead(pages[0]!), performance.now()];
  await save(score(9000));
  for (const page of pages) await comes(page, "0 0 9000 800");
  await pages[0]!.waitForTimeout(1000);
  for (const page of pages) {
    const seconds = (performance.now() - began) / 1000;
    const travel = (await shapeAtPlayhead(page)) - before;
    expect(await isPlaying(page)).toBe(true);
    // The old pace is 6000 units a minute, 100 a second, and the new one 150. Four seconds after
    // the save the playhead must have travelled between 300 and 700 units.
    expect(travel).toBeGreaterThan(seconds * 100 - 100);
    // The longer score takes the same minute.
    expect(travel).toBeLessThan(seconds * 150 + 100);
  }
});

test("whoever opens the new drawing first stays with those who still fetch it", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(6000) }, { duration_minutes: 1 });
  const [quick, slow] = [await enter(), await enter()];
  await slow.route(/score\.svg/, async (route) => {
    // HEAD requests pass at once; the drawing itself takes three seconds longer, during which
    // quick plays the new one and slow the old.
    if (route.request().method() !== "HEAD") await new Promise((resolve) => setTimeout(resolve, 3000));
    await route.continue();
  });
  await quick.click("#toggle-button");
  const from = await shapeAtPlayhead(quick);
  const began = performance.now();
  // The page was enlarged at its beginning.
  await save(score(6500).replaceAll(/ x="(\d+)"/g, (_, x) => ` x="${Number(x) + 500}"`));
  await quick.waitForFunction(() => document.querySelector("#at0")?.getAttribute("x") === "500");
  for (let look = 0; look < 10; look++) {
    await quick.waitForTimeout(200);
    const seconds = (performance.now() - began) / 1000;
    // Two seconds after the save it must be 200 units on, give or take 100, which is one second of
    // play; a jump by the added 500 would show.
    expect(Math.abs((await shapeAtPlayhead(quick)) - from - seconds * 100)).toBeLessThan(100);
  }
  await comes(slow, "0 0 6500 800");
  await expect
    .poll(async () => (await shapeAtPlayhead(quick)) - (await shapeAtPlayhead(slow)))
    .toBeCloseTo(0, -2);
});

test("whoever has left the room goes on to the bars that were added", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(3000) });
  const page = await enter();
  await page.click("#ws-toggle-button");
  await save(score(6000));
  await comes(page, "0 0 6000 800");
  await goTo(page, "at50");
  await expect.poll(() => shapeAtPlayhead(page)).toBeCloseTo(5004.5, -1);
});

test("a page that has grown in both directions leaves the playhead at its shapes", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(6000) });
  const page = await enter();
  await goTo(page, "at15");
  await save(score(12_000).replace(' 800"', ' 1600"'));
  await comes(page, "0 0 12000 1600");
  await expect.poll(() => shapeAtPlayhead(page)).toBeCloseTo(1500, -1);
  // At its beginning: drawing programs then move the layers.
  const moved = score(13_000).replace(' 800"', ' 1600"');
  // Wraps all shapes in a shifted group: their x attributes stay as they were, and just their
  // place on the page changes by 1000.
  await save(moved.replace(/(?<=viewBox="[^"]*">)(.*)(?=<.svg>)/, '<g transform="translate(1000)">$1</g>'));
  await comes(page, "0 0 13000 1600");
  await expect.poll(() => shapeAtPlayhead(page)).toBeCloseTo(1504.5, -1);
});

/** A cue every quarter of a second, with a number of its own; `word` changes them all. */
function ticks(width: number, word: string): string {
  // The pitch is the cue's index, so the notes heard count 0, 1, 2 as long as none is missing or
  // doubled. At 100 units a second, 25 units are a quarter of a second.
  const cues = Array.from(
    { length: 200 },
    (_, at) =>
      `<rect data-velmora="osc(addr:tick, pitch:midi(${at}), ${word}:1)" x="${at * 25}" width="9" height="40"/>`,
  );
  return drawing(width, 800, cues.join(""));
}

test("no cue is left out that the playhead meets while the screens take up a saved drawing", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": ticks(6000, "a") }, { duration_minutes: 1 });
  const pages = [await enter(), await enter()];
  await pages[0]!.click("#toggle-button");
  const heard = () => stage.heard.map(({ args }) => args[1]);
  // Each step changes one thing, the text of all cues or the width, never both.
  for (const text of [ticks(6000, "b"), ticks(6001, "b"), ticks(6001, "c"), ticks(6002, "c")]) {
    const before = heard().length;
    await expect.poll(() => heard().length).toBeGreaterThan(before + 4);
    await save(text);
    await pages[0]!.waitForTimeout(2500);
  }
  expect(heard()).toEqual(heard().map((_, at) => at));
});

test("whoever still waits for a page that was enlarged at its beginning plays the same notes as all others", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": ticks(6000, "a") }, { duration_minutes: 1 });
  const [free, busy] = [await enter(), await enter()];
  await openPreferences(busy);
  await free.click("#toggle-button");
  const heard = () => stage.heard.map(({ args }) => args[1]);
  await expect.poll(() => heard().length).toBeGreaterThan(4);
  // Cue 40 now lies at 1500 for free and still at 1000 for busy, yet its note may sound just once.
  await save(ticks(6500, "a").replaceAll(/x="(\d+)"/g, (_, x) => `x="${Number(x) + 500}"`));
  await comes(free, "0 0 6500 800");
  await free.waitForTimeout(2000);
  await busy.click("#preferences-close");
  await comes(busy, "0 0 6500 800");
  await free.waitForTimeout(1000);
  expect(heard()).toEqual(heard().map((_, at) => at));
});

test("a score at rest stays at its shapes, also for whoever still waits for the new drawing", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(6000) }, { duration_minutes: 1 });
  const [free, busy] = [await enter(), await enter()];
  await goTo(free, "at20");
  for (const page of [free, busy]) await expect.poll(() => shapeAtPlayhead(page)).toBeCloseTo(2004.5, -1);
  await openPreferences(busy);
  const showsAnew = async (text: string, viewBox: string) => {
    await save(text);
    await comes(free, viewBox);
    // Longer than any word of the old drawing is under way.
    await free.waitForTimeout(1500);
  };
  // Covers a change of scale and back, a longer page, a margin at the left that comes from the
  // viewBox, and shapes moved within the page. busy keeps the drawing it has through all of them
  // and must stay where it is.
  for (const [text, viewBox] of [
    [score(6000, { unit: 2 }), "0 0 12000 1600"],
    [score(6000), "0 0 6000 800"],
    [score(9000), "0 0 9000 800"],
    [score(10_000, { left: -1000 }), "-1000 0 10000 800"],
    [score(10_000, { left: -500 }), "-500 0 10000 800"],
    [score(9500).replaceAll(/ x="(\d+)"/g, (_, x) => ` x="${Number(x) + 500}"`), "0 0 9500 800"],
  ] as const) {
    await showsAnew(text, viewBox);
    for (const page of [free, busy]) expect(await shapeAtPlayhead(page)).toBeCloseTo(2004.5, -1);
  }
});

test("a score at its start stays there, wherever this device had left it before", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": score(6000) });
  const page = await enter();
  // Set after the page has opened, so the 3000 could come into play just when the new drawing is
  // taken up.
  await page.evaluate(() => localStorage.setItem("velmora_lastPos_piece", "3000"));
  await save(score(9000));
  await comes(page, "0 0 9000 800");
  expect(await page.evaluate(() => Reflect.get(globalThis, "playheadX"))).toBe(0);
});
