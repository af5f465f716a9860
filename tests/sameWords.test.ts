/*
 * Plays random, shuffled and cycling text cues on several pages at once and checks that the
 * screens agree on the word. Before each test a stage is opened and the project "words" is written
 * anew. Two tests use that project as it stands; the other two call play, which writes another
 * score over it, opens three pages and starts playback from the first. The checks go through
 * expectOneWord, which polls until the pages show one and the same non-empty word.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const WORDS = [
  "ash",
  "birch",
  "cedar",
  "elm",
  "fir",
  "hazel",
  "larch",
  "maple",
  "oak",
  "pine",
  "rowan",
  "yew",
];
const LIST = `[${WORDS.map((word) => `'${word}'`).join()}]`;
const cue = (text: string, x: number, id: string) =>
  `<rect id="${id}" data-velmora="text(${text}, sync:true)" x="${x}" y="20" width="60" height="40"/>`;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  const score = [
    cue(`pick:${LIST}, dur:60`, 60, "met"),
    cue(`shuffle:${LIST}, dur:0.4, loop:0, trig:click`, 200, "pressed"),
  ];
  await writeProject(
    stage.projectsDir,
    "words",
    {
      "score.svg": drawing(3000, 200, score.join("")),
      "pages/verse.svg": drawing(400, 200, cue(`cycle:${LIST}, dur:0.7, loop:0`, 60, "turning")),
    },
    { duration_minutes: 1 },
  );
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (): Promise<Page> => stage.enter("words");

/** The newest text on each screen. */
const look = (pages: readonly Page[]) =>
  Promise.all(
    pages.map((page) =>
      page.evaluate(() => [...document.querySelectorAll(".cue-text-overlay")].at(-1)?.textContent ?? ""),
    ),
  );

/**
 * The word returned is from the look that found agreement, since each look overwrites it. The
 * texts oak, oak, elm make a set of two, so the poll goes on; three empty texts agree as well but
 * do not count.
 */
async function expectOneWord(pages: readonly Page[]): Promise<string> {
  let word = "";
  await expect
    .poll(async () => {
      const seen = await look(pages);
      word = seen[0]!;
      return new Set(seen).size === 1 && word !== "";
    })
    .toBe(true);
  return word;
}

test("all screens show one word that chance has drawn, and no latecomer changes it", async () => {
  const pages = await Promise.all([enter(), enter(), enter()]);
  await pages[0]!.click("#toggle-button");
  const word = await expectOneWord(pages);

  // One comes back, and one comes late: both stand behind the cue now.
  await pages[2]!.reload();
  const latecomer = await enter();
  await latecomer.waitForTimeout(500);
  expect(await look(pages.slice(0, 2))).toEqual([word, word]);

  const all = [...pages, latecomer];
  await pages[1]!.locator("#pressed").dispatchEvent("pointerdown", { button: 0 });
  await pages[1]!.locator("#pressed").dispatchEvent("pointerup", { button: 0 });
  const words = new Set<string>();
  // Each turn waits 400 ms, as long as one step of dur:0.4. At least three different words must
  // turn up in four looks, so one repeat is allowed.
  for (let turn = 0; turn < 4; turn++) {
    words.add(await expectOneWord(all));
    await latecomer.waitForTimeout(400);
  }
  expect(words.size).toBeGreaterThan(2);
});

async function play(...cues: readonly string[]): Promise<Page[]> {
  await writeProject(
    stage.projectsDir,
    "words",
    { "score.svg": drawing(3000, 200, cues.join("")) },
    { duration_minutes: 1 },
  );
  const pages = await Promise.all([enter(), enter(), enter()]);
  await pages[0]!.click("#toggle-button");
  return pages;
}

test("all screens show one word also when its cue waits first", async () => {
  await expectOneWord(await play(cue(`pick:${LIST}, dur:60, tdelay:2`, 20, "met")));
});

test("each performer in turn brings a text that the playhead is near to", async () => {
  const pages = await play(cue(`pick:${LIST}, dur:1.2, trig:click`, 130, "pressed"));
  for (const page of pages.slice(0, 2)) {
    await page.locator("#pressed").dispatchEvent("pointerdown", { button: 0 });
    await page.locator("#pressed").dispatchEvent("pointerup", { button: 0 });
    await expectOneWord(pages);
    // The text must have gone from each screen before the next performer presses, or expectOneWord
    // could be content with the word of the press before.
    await expect.poll(() => look(pages)).toEqual(["", "", ""]);
  }
});

test("who comes to a page late reads on with the others", async () => {
  const first = await enter();
  // Opens the page on the first screen before the others have entered, so these two must find the
  // running cycle by themselves.
  await first.evaluate("void handleCueTrigger('page(verse)', false, true)");
  const all = [first, await enter(), await enter()];
  const words = new Set<string>();
  for (let turn = 0; turn < 3; turn++) {
    words.add(await expectOneWord(all));
    await first.waitForTimeout(700);
  }
  expect(words.size).toBeGreaterThan(1);
});
