/*
 * Drags shapes with a real mouse on one page and compares where they lie on others, including
 * pages that enter only afterwards. Each test opens a stage of its own and writes a project into
 * it, and the browser is shared until the end. The pages hear of a change in their own time, so
 * what other pages show is polled, while the dragging page is read directly.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

test("what is dragged stays there on every screen, also for latecomers, until somebody puts it back", async () => {
  const stage = await openStage();
  const puck = '<rect id="puck" data-velmora="drag()" x="300" y="100" width="100" height="100"/>';
  await writeProject(stage.projectsDir, "table", { "score.svg": drawing(3000, 500, puck) });
  const enter = () => stage.enter("table");
  // The place of a dragged shape is in its transform attribute, and null means that the attribute
  // is gone, not merely that it moves by nothing.
  const isPut = (page: Page) => page.getAttribute("#puck", "transform");

  const [one, other] = await Promise.all([enter(), enter()]);
  // The loader has to be gone before the mouse comes, or it could lie over the shape and take the
  // press.
  await one.locator("#velmora-loader").waitFor({ state: "hidden" });
  const { x, y } = (await one.locator("#puck").boundingBox())!;
  await one.mouse.move(x + 20, y + 20);
  await one.mouse.down();
  // The press was 20 px inside the shape's corner, so this carries it 100 px right and 50 px down,
  // in steps, as a hand would.
  await one.mouse.move(x + 120, y + 70, { steps: 4 });
  await one.mouse.up();
  const place = await isPut(one);
  expect(place).toMatch(/^translate/);
  // This page was not there during the drag, so it can only know the place from what the room has
  // kept.
  const late = await enter();
  for (const page of [other, late]) await vi.waitFor(async () => expect(await isPut(page)).toBe(place));

  await other.click("#hamburger-dropdown > button");
  await other.hover("#hamburger-dropdown >> text=/^\\s*Session/");
  await other.click("text=Put dragged shapes back");
  await other.click("#velmora-question >> text=Put back");
  // The page that dragged is asked as well, since the order to put back came from another one.
  for (const page of [one, other, late]) await vi.waitFor(async () => expect(await isPut(page)).toBeNull());
  await stage.close();
});

test("a shape that gets another id stays where it was dragged, and all screens go on dragging it", async () => {
  const stage = await openStage();
  const named = (id: string) =>
    drawing(3000, 500, `<rect id="${id}" data-velmora="drag()" x="300" y="100" width="100" height="100"/>`);
  await writeProject(stage.projectsDir, "table", { "score.svg": named("puck") });
  const enter = async () => {
    const page = await stage.open("?project=table");
    await page.locator("#velmora-loader").waitFor({ state: "hidden" });
    return page;
  };
  // Finds the shape by its kind and not by its id, because the id changes halfway through the
  // test.
  const isPut = (page: Page) => page.getAttribute("#score rect", "transform");
  const [one, other] = await Promise.all([enter(), enter()]);
  const drag = async () => {
    const { x, y } = (await one.locator("#score rect").boundingBox())!;
    await one.mouse.move(x + 20, y + 20);
    await one.mouse.down();
    await one.mouse.move(x + 120, y + 70, { steps: 4 });
    await one.mouse.up();
  };
  await drag();
  // Saving the file under the running stage is what renames the shape; the pages take up the new
  // drawing without being reloaded.
  await writeFile(join(stage.projectsDir, "table/score.svg"), named("disc"));
  for (const page of [one, other]) await page.waitForSelector("#disc");
  const late = await enter();
  // Read only after the new drawing has come, so this is the place that the renamed shape has on
  // the page that dragged it.
  const before = await isPut(one);
  for (const page of [other, late]) await vi.waitFor(async () => expect(await isPut(page)).toBe(before));
  await drag();
  // Without this, the comparison below would also pass if the second drag had moved nothing on any
  // page.
  expect(await isPut(one)).not.toBe(before);
  for (const page of [other, late])
    await vi.waitFor(async () => expect(await isPut(page)).toBe(await isPut(one)));
  await stage.close();
});

test("a paused shape that is carried off its path lies there on every screen, also for latecomers", async () => {
  const stage = await openStage();
  const boat = `<path id="river" d="M 200 150 H 900" fill="none" stroke="black"/>
    <circle id="boat" data-velmora="o2p(path:river, uid:boat, dur:20, init:armed, trig:auto, drag:1)" r="30" cx="200" cy="150"/>`;
  await writeProject(stage.projectsDir, "river", { "score.svg": drawing(3000, 500, boat) });
  const enter = () => stage.enter("river");
  const placeOn = async (page: Page) => {
    const { x, y } = (await page.locator("#boat").boundingBox())!;
    // Whole pixels, so that fractions in the layout of different pages do not make equal places
    // differ.
    return { x: Math.round(x), y: Math.round(y) };
  };
  const [one, other] = await Promise.all([enter(), enter()]);
  await one.locator("#velmora-loader").waitFor({ state: "hidden" });
  // Sends the shape the event to which its cue answers, without a click that would also count as a
  // press of the mouse.
  const hit = () =>
    one.evaluate("document.getElementById('boat').dispatchEvent(new CustomEvent('velmora-hit'))");
  await hit();
  await one.waitForTimeout(500);
  await hit();
  await one.waitForTimeout(300);
  // Taken after the second hit and a short wait, so that this is the box of a boat that lies still
  // on its path.
  const { x, y, width } = (await one.locator("#boat").boundingBox())!;
  await one.mouse.move(x + width / 2, y + width / 2);
  await one.mouse.down();
  await one.mouse.move(x + width / 2 + 150, y + width / 2 + 80, { steps: 5 });
  await one.mouse.up();
  const place = await placeOn(one);
  // The river is level, so only a change in height proves that the boat has left it. The drag goes
  // 80 px down, and 70 leaves room for rounding.
  expect(place.y - y).toBeGreaterThan(70);
  const late = await enter();
  for (const page of [other, late]) await vi.waitFor(async () => expect(await placeOn(page)).toEqual(place));

  // A further hit sends the boat on, which takes it back to the height of the river; x is left
  // out, as it moves along.
  await hit();
  for (const page of [one, other, late])
    await vi.waitFor(async () => expect((await placeOn(page)).y).toBe(Math.round(y)));
  await stage.close();
});
