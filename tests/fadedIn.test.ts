/*
 * Plays a short score past its first two cues and reads the opacity of three shapes on each page.
 * The same reading is then expected of a page that enters late, of both pages after the drawing
 * was saved anew, and in reverse after a rewind. The stage is made anew for a test and closed
 * after it, before the browser ends.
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

const shape = (id: string, x: number, cue: string) =>
  `<rect id="${id}" data-velmora="${cue}" x="${x}" y="20" width="60" height="60"/>`;
/**
 * The third shape lies almost at the end of the drawing, so it stays unseen throughout and shows
 * that only cues already passed are applied.
 */
const SCORE = drawing(
  4000,
  200,
  shape("risen", 100, "fade()") + shape("gone", 100, "fade(mode:out)") + shape("later", 3900, "fade()"),
);

const enter = () => stage.enter("light");
/**
 * Gives the opacities in the order risen, gone, later: "0 1 0" before the first cues, "1 0 0"
 * after them. A shape that is missing reads as NaN.
 */
const look = (page: Page) =>
  page.evaluate(() =>
    ["risen", "gone", "later"].map((id) => Number(document.getElementById(id)?.style.opacity)).join(" "),
  );

test("what has faded in or out is so on a page that comes late, and after the drawing was saved", async () => {
  await writeProject(stage.projectsDir, "light", { "score.svg": SCORE }, { duration_minutes: 2 });
  const first = await enter();
  await expect.poll(() => look(first)).toBe("0 1 0");
  await first.click("#toggle-button");
  await expect.poll(() => look(first)).toBe("1 0 0");
  const late = await enter();
  await expect.poll(() => look(late)).toBe("1 0 0");

  // The class marks the new drawing, so that the wait below cannot be met by the old one.
  await writeFile(join(stage.projectsDir, "light/score.svg"), SCORE.replace("<rect", '<rect class="new"'));
  for (const page of [first, late]) {
    await page.waitForSelector("rect.new", { state: "attached" });
    await expect.poll(() => look(page)).toBe("1 0 0");
  }
  await first.click("#toggle-button");
  await first.click("#rewind-to-zero-button");
  for (const page of [first, late]) await expect.poll(() => look(page)).toBe("0 1 0");
});
