/*
 * Drives one score on two devices at once, a touch tablet that acts and a laptop that has to
 * follow. Every test gets a fresh stage with two strokes and a text note already on disk, so both
 * pages load the same annotations. The tests erase and restore ink, tap twice on and beside the
 * note, and tap where a hidden bar was, reading the outcome from the pages themselves.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
let tablet: Page;
let laptop: Page;

const shared = { scope: "shared", createdAt: 1, updatedAt: 1, anchor: { mode: "scroll" } };
const stroke = (id: string, y: number) => ({
  ...shared,
  id,
  kind: "stroke",
  text: "",
  placement: { space: "score" },
  stroke: {
    points: [100, 200, 300].map((x) => ({ x, y, p: 0.5 })),
    color: "#ff4444",
    width: 3,
    opacity: 1,
    groupId: id,
  },
});
const note = {
  ...shared,
  id: "note",
  kind: "text",
  text: "softly",
  placement: { space: "score", x: 100, y: 300 },
};

beforeEach(async () => {
  stage = await openStage();
  await writeProject(stage.projectsDir, "hall", {
    "score.svg": drawing(3000, 600, '<rect width="9" height="9"/>'),
  });
  const items = [stroke("one", 100), stroke("two", 200), note];
  await writeFile(join(stage.projectsDir, "hall/annotations.json"), JSON.stringify({ items }));
  const enter = (options: object) => stage.open("?project=hall", options);
  [tablet, laptop] = await Promise.all([enter({ width: 820, height: 1180, isPhone: true }), enter({})]);
  for (const page of [tablet, laptop]) await page.waitForSelector(".vlm-anno-label");
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/**
 * Both taps come from the tablet, 100 ms apart, so whatever they start on the laptop has to travel
 * there.
 */
async function tapTwice(x: number, y: number): Promise<void> {
  await tablet.touchscreen.tap(x, y);
  await tablet.waitForTimeout(100);
  await tablet.touchscreen.tap(x, y);
}

test("a finger brings back on all screens what it has erased, repeats that, and leaves", async () => {
  const ink = (page: Page) =>
    page
      .locator("#velmora-drawing-overlay path")
      .evaluateAll((paths) => paths.map(({ dataset }) => dataset.strokeId));
  const show = async (...ids: string[]) => {
    // What is found gets sorted and `ids` does not, so callers have to name them in alphabetical
    // order.
    for (const page of [tablet, laptop])
      await vi.waitFor(async () => expect((await ink(page)).sort()).toEqual(ids));
  };
  await tablet.tap("#draw-toggle");
  await tablet.tap("#draw-eraser-btn");
  const { x, y } = (await tablet.locator('[data-stroke-id="one"]').boundingBox())!;
  // The points of a stroke share one y, so it is level, and a tap 50 px in from its left end, at
  // the top of its box, meets the line.
  await tablet.touchscreen.tap(x + 50, y);
  await show("two");
  await tablet.tap('#edit-bar [title^="Undo"]');
  await show("one", "two");
  await tablet.tap('#edit-bar [title^="Redo"]');
  await show("two");
  await tablet.tap("#edit-done");
  expect(await tablet.locator("#edit-bar, #velmora-draw-toolbar").filter({ visible: true }).count()).toBe(0);
});

test("a double tap on a written note leaves the room alone, and one beside it starts it", async () => {
  const arePlaying = () => Promise.all([tablet, laptop].map((page) => page.evaluate("isPlaying")));
  const { x, y, height } = (await tablet.locator(".vlm-anno-label").boundingBox())!;
  await tapTwice(x + 20, y + height / 2);
  // Nothing is supposed to happen, so there is no event to await; playback that begins a little
  // late would slip past an immediate check.
  await tablet.waitForTimeout(500);
  expect(await arePlaying()).toEqual([false, false]);
  await tapTwice(x + 20, y + height + 40);
  await vi.waitFor(async () => expect(await arePlaying()).toEqual([true, true]));
});

test("a double tap calls back a bar that the score has hidden, and presses nothing on it", async () => {
  const fire = (cue: string) =>
    tablet.evaluate((text) => void Reflect.get(globalThis, "handleCueTrigger")(text), cue);
  await tablet.evaluate(() => {
    const pressed: string[] = [];
    Object.assign(globalThis, { pressed });
    // Listening in the capture phase hears a press on any button inside the bar, even if the
    // button's own handler stops the event.
    for (const type of ["mousedown", "click"])
      document.querySelector("#controls")!.addEventListener(type, () => pressed.push(type), true);
  });
  const play = (await tablet.locator("#play-icon").boundingBox())!;
  await fire("ui('#controls', visible:false)");
  await tablet.locator("#controls").waitFor({ state: "hidden" });
  // On a busy machine, two taps may be too far apart.
  await vi.waitFor(async () => {
    await tapTwice(play.x + play.width / 2, play.y + play.height / 2);
    await tablet.locator("#controls").waitFor({ timeout: 500 });
  }, 10_000);
  await tablet.waitForTimeout(500);
  expect(await tablet.evaluate("pressed")).toEqual([]);
  // This tap has to be recorded, or the empty list above would prove only that the listeners are
  // dead.
  await tablet.tap("#play-icon");
  expect(await tablet.evaluate("pressed")).toEqual(["mousedown", "click"]);
});
