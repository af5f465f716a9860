/*
 * Compares what passed cues have left on screens that were there from the start, came late or were
 * reloaded. One function boils a page down to its texts, stopwatch, zoom and pinned objects, and
 * the test asks all pages at once and expects equal answers. A second test does the same for
 * pictures that change by themselves, while the score rests and after they are stopped.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, isReady, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;

/** 100 units a second. */
const cue = (x: number, text: string, id = `at${x}`) =>
  `<rect id="${id}" data-velmora="${text}" x="${x}" y="20" width="40" height="40"/>`;
/**
 * The cues follow each other within half a second, from second 1 to 1.5. The short pin comes just
 * before the long one, so a page that holds the long one alone has already let the short one go.
 */
const SCORE = drawing(
  6000,
  200,
  cue(100, "text(cycle:['one', 'two', 'three', 'four'], dur:5, loop:0)") +
    cue(110, "text(pick:'stays', dur:0.5, hold:true, target:self)") +
    cue(120, "stopwatch(uid:solo)") +
    cue(130, "zoom(target:low, factor:2)") +
    cue(140, "pin(3)", "short") +
    cue(150, "pin(90)", "long") +
    '<rect id="low" x="400" y="150" width="20" height="20"/>',
);

beforeEach(async () => {
  stage = await openStage();
  await writeProject(stage.projectsDir, "hall", { "score.svg": SCORE }, { duration_minutes: 1 });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (): Promise<Page> => stage.enter("hall");

/** What a performer sees of all that passed cues have left. */
const look = (page: Page) =>
  page.evaluate(() => {
    const texts = [...document.querySelectorAll<HTMLElement>(".cue-text-overlay:not([data-preview])")];
    const held = [...document.querySelectorAll("[data-pin-held] > *")];
    // "1:05" becomes 65. Without a stopwatch the text is empty, the seconds are undefined and the
    // sum is NaN, which therefore stands for a page that shows none.
    const [minutes, seconds] = (document.getElementById("cue-stopwatch-solo")?.textContent ?? "").split(":");
    return {
      texts: texts.map(({ textContent }) => textContent).sort(),
      seconds: Number(minutes) * 60 + Number(seconds),
      zoom: Reflect.get(globalThis, "scoreZoomAPI").getZoom(),
      held: held.map(({ id }) => id),
    };
  });

test("who comes late or reloads sees the texts, times, pins and zoom of the others, also after a rewind", async () => {
  const [first, second] = [await enter(), await enter()];
  await first.click("#toggle-button");
  await expect.poll(async () => (await look(first)).held).toEqual(["long"]);
  const late = await enter();
  // The second page has seen the cues pass, but has to get everything back from the others after
  // its reload.
  await second.reload();
  await isReady(second);
  const allSee = (expected: object) =>
    vi.waitFor(async () => {
      const [one, ...others] = await Promise.all([first, second, late].map(look));
      expect(one).toMatchObject(expected);
      // A busy page shows its seconds a little late.
      const seconds = Number.isNaN(one!.seconds) ? Number.NaN : expect.closeTo(one!.seconds, -0.5);
      // The tolerance of closeTo is half of ten to the power 0.5, about 1.6 seconds. NaN is close
      // to nothing, not even to itself, so it is compared as it is, which toEqual accepts.
      for (const other of others) expect(other).toEqual({ ...one, seconds });
    }, 15_000);
  // Texts are sorted: "one" and "four" come before "stays", so the pair matches while one of these
  // is shown. The check is repeated until then.
  await allSee({
    texts: [expect.any(String), "stays"],
    seconds: expect.any(Number),
    zoom: 2,
    held: ["long"],
  });
  // One page stops the score and another rewinds it, so what disappears on the first page was not
  // its own doing.
  await second.click("#toggle-button");
  await late.click("#rewind-to-zero-button");
  await allSee({ texts: [], seconds: Number.NaN, zoom: 1, held: [] });
});

test("pictures pass on together for who comes while the score rests, and stay together once they are stopped", async () => {
  const plates = Object.fromEntries("abcde".split("").map((name) => [`images/plates/${name}.svg`, SCORE]));
  const slides = cue(100, "image(path:plates, dur:1, loop:0)") + cue(500, "stop(click:1)", "end");
  // Writes over the score that was prepared for each test, under the same name, so that enter
  // finds the new one.
  await writeProject(
    stage.projectsDir,
    "hall",
    { "score.svg": drawing(6000, 200, slides), ...plates },
    { duration_minutes: 1 },
  );
  const first = await enter();
  const inSight = (page: Page) => page.locator("image.in-sight").last().getAttribute("href");
  await first.click("#toggle-button");
  await expect.poll(() => inSight(first)).toContain("b.svg");
  // The score is halted at the second picture, and the fifth has to come all the same: the
  // pictures run by time, not by the playhead.
  await first.click("#toggle-button");
  await expect.poll(() => inSight(first)).toContain("e.svg");
  const pages = [first, await enter()];
  // A set keeps equal addresses once, so a size of 1 means that all pages show the same picture.
  const seen = async () => new Set(await Promise.all(pages.map(inSight))).size;
  await expect.poll(seen).toBe(1);
  await first.locator(".velmora-click-overlay").click();
  // This page arrives when the pictures have been stopped and has to show the one at which the
  // others stand. The poll now covers three pages.
  pages.push(await enter());
  await expect.poll(seen).toBe(1);
});
