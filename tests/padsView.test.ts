/*
 * Opens scores in a view that shows their pads, and checks which pads appear, how they fill
 * upright and small screens, and that moving a handle there counts for others. One stage serves
 * all tests; they do not disturb each other, as each opens a project of its own.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
  const pad = (uid: string, x: number) =>
    `<rect data-velmora="controlXY(uid:${uid}, touchpt:${uid}-point)" x="${x}" y="50" width="200" height="200"/>
     <circle id="${uid}-point" r="10" fill="red"/>`;
  await writeProject(stage.projectsDir, "Tide", {
    "score.svg": drawing(2000, 400, pad("wind", 600)),
    "pages/sea.svg": drawing(400, 300, pad("tide", 0)),
  });
  const six = [0, 1, 2, 3, 4, 5].map((index) => pad(`pad${index}`, index * 300)).join("");
  await writeProject(stage.projectsDir, "Orchestra", { "score.svg": drawing(2000, 400, six) });
  // The group doubles the pad to 1000 by 200 in the score, while its handle lies outside the
  // group, so the two have different transforms.
  const wide = `<rect id="sky" data-velmora="controlXY(uid:sky, touchpt:kite)" x="90" y="9" width="500" height="100"/>`;
  await writeProject(stage.projectsDir, "Sky", {
    "score.svg": drawing(2000, 400, `<g transform="scale(2)">${wide}</g><path id="kite" d="M0 0H20V20H0Z"/>`),
  });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

const windOn = (page: Page) => page.evaluate("_controlXYPads.wind?.captureState()['wind-point']");

test("a window of pads has those of the score and of its pages, and moves everybody's", async () => {
  const ada = await stage.enter("Tide");
  const pads = await stage.open("?project=Tide&view=controlxy");
  await expect.poll(() => pads.evaluate("Object.keys(_controlXYPads)")).toEqual(["wind", "tide"]);
  const { x, y, width, height } = (await pads.locator("#wind-point").boundingBox())!;
  await pads.mouse.move(x + width / 2, y + height / 2);
  await pads.mouse.down();
  // The corner of the window is no place inside the pad: the handle has to stop at the pad's left
  // and top, which is 0 and 1 since y counts upwards.
  await pads.mouse.move(0, 0, { steps: 3 });
  await pads.mouse.up();
  await expect.poll(() => windOn(ada)).toEqual({ x: 0, y: 1 });
});

test("a wide pad stands upright on an upright tablet, also once that is turned, with its handle in shape", async () => {
  const page = await stage.open("?project=Sky&view=controlxy", { width: 1180, height: 820 });
  await page.waitForSelector("#kite");
  await page.setViewportSize({ width: 820, height: 1180 });
  const box = async (id: string) => (await page.locator(id).boundingBox())!;
  // Keeping its shape of 5 to 1, the pad would be at most 164 px high on a screen 820 px wide, so
  // more than 800 shows that it was fitted anew.
  await expect.poll(async () => (await box("#sky")).height).toBeGreaterThan(800);
  const [sky, kite] = [await box("#sky"), await box("#kite")];
  expect(sky.width).toBeGreaterThan(700);
  expect(kite.width).toBeCloseTo(kite.height, 1);
  await page.mouse.move(kite.x + kite.width / 2, kite.y + kite.height / 2);
  await page.mouse.down();
  await page.mouse.move(sky.x + 0.2 * sky.width, sky.y + 0.3 * sky.height, { steps: 3 });
  await page.mouse.up();
  const { x, y } = await page.evaluate<{ x: number; y: number }>("_controlXYPads.sky.captureState().kite");
  // The mouse let go 0.3 of the way down, which is 0.7 counted from below.
  expect([x, y].map((value) => Number(value.toFixed(1)))).toEqual([0.2, 0.7]);
});

test("a phone that has no room for all pads scrolls from one to the next", async () => {
  const phone = await stage.open("?project=Orchestra&view=controlxy", {
    width: 390,
    height: 844,
    isPhone: true,
  });
  await expect.poll(() => phone.evaluate("Object.keys(_controlXYPads).length")).toBe(6);
  const last = phone.locator(".controlxy-handle").last();
  await last.scrollIntoViewIfNeeded();
  const field = (await phone.locator(".controlxy-bounds").last().boundingBox())!;
  // Six pads squeezed onto one screen would pass the count above, so the last one must still have
  // sides over 100 px.
  expect(Math.min(field.width, field.height)).toBeGreaterThan(100);
  expect((await last.boundingBox())!.y).toBeLessThan(844);
});
