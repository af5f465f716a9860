/*
 * Checks that use elements keep showing their shapes while the cues in those shapes' ids are
 * edited, saved and finally normalized. The measure is the width of each clone: every source shape
 * has a width of its own, so a clone that lost its target or took another would show a wrong
 * number. A composer's page makes the changes, a player's page receives them, and a page opened at
 * the end draws from the saved file.
 */
import { readFile } from "node:fs/promises";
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

/** Shapes whose names mean something to the score, and what the cue editor makes of them. */
const NAMES = [
  ["osc(addr:a)", "osc(addr:taken)"],
  ["osc(addr:taken)", "osc(addr:b)"],
  ["osc_x28_addr:spelt_x29_", "osc(addr:c)"],
  ["propagate(osc(addr:drop))", "propagate(osc(addr:d))"],
  ["drag(uid:a) osc(addr:dragged)", "drag(uid:a) osc(addr:e)"],
  ["reuse(menu)"],
  ["use(menu)"],
] as const;

/** Each shape is as wide as no other, and so is its clone. */
const widthOf = (at: number) => 20 + 10 * at;
/**
 * Widths run from 20 to 80 in steps of 10, at places 90 units apart, so no shape overlaps the next
 * one. Each clone names the id literally.
 */
const SCORE = drawing(
  4000,
  800,
  NAMES.map(
    ([id], at) =>
      `<g id="${id}"><rect x="${at * 90 + 10}" y="120" width="${widthOf(at)}" height="40"/></g><use href="#${id}" y="80"/>`,
  ).join("\n"),
);
/** The last shows what the one before it is. */
const WIDTHS = [0, 1, 2, 3, 4, 5, 5].map(widthOf);

/**
 * Divides the width on the screen by the horizontal scale, which gives units of the drawing
 * whatever the window's size: 105 px at a scale of 3.5 are 30.
 */
const clones = (page: Page) =>
  page
    .locator("#score use")
    .evaluateAll((uses) =>
      uses.map((use) =>
        Math.round(use.getBoundingClientRect().width / (use as SVGUseElement).getScreenCTM()!.a),
      ),
    );

async function enter(): Promise<Page> {
  const page = await stage.open("?project=piece");
  // A hidden loader never counts as visible, which is the state waited for by default, so
  // "attached" has to be given.
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
}

test("clones of a shape whose name is its cue stay on every screen, whatever becomes of the cue", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const [composer, player] = [await enter(), await enter()];
  for (const page of [composer, player]) {
    expect(await clones(page)).toEqual(WIDTHS);
    await page.evaluate(() => Reflect.set(globalThis, "clone", document.querySelector("#score use")));
  }
  await composer.keyboard.press("i");
  await composer.waitForSelector("#dsl-inspector-bar");
  // Each entry has drawn exactly one rect, so its index also finds the rect.
  for (const [at, [, cue]] of NAMES.entries()) {
    if (!cue) continue;
    const box = (await composer.locator("#score rect").nth(at).boundingBox())!;
    await composer.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    await composer.locator("#dsl-inspector textarea:focus").fill(cue);
    await composer.click("#dsl-inspector button:text('Try')");
    await composer.locator("#dsl-inspector-message", { hasText: "On this screen" }).waitFor();
    await composer.click("#dsl-inspector .button--primary");
    await composer.locator("#dsl-inspector-message", { hasText: "Saved." }).waitFor();
    expect(await clones(composer)).toEqual(WIDTHS);
    // Looks for the end of the cue: "osc(addr:b)" gives ":b".
    await player.waitForSelector(`#score [data-velmora*="${cue.slice(-3, -1)}"]`, { state: "attached" });
    expect(await clones(player)).toEqual(WIDTHS);
  }
  const normalized = await composer.evaluate(() =>
    fetch("/api/project/piece/normalize-dsl-ids", { method: "POST" }).then((answer) => answer.json()),
  );
  expect(normalized).toMatchObject({ ok: true, changed: 4 });
  const file = await readFile(join(stage.projectsDir, "piece/score.svg"), "utf8");
  await expect.poll(() => player.locator(`[id="${normalized.renames[0].to}"]`).count()).toBe(1);
  expect(await clones(player)).toEqual(WIDTHS);
  // The element kept at the beginning is still in the document, so the player's clones were never
  // replaced by new ones.
  expect(await player.evaluate(() => Reflect.get(globalThis, "clone").isConnected)).toBe(true);
  expect(await clones(await enter())).toEqual(WIDTHS);
  expect(file).not.toContain("#osc(");
});
