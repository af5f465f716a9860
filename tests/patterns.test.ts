import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
  await writeProject(stage.projectsDir, "wind", { "score.svg": SCORE });
  await writeProject(stage.projectsDir, "tide", { "score.svg": TIDE });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

const SCORE = drawing(
  3000,
  600,
  `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:[kite, bird])" x="20" y="60" width="300" height="300" fill="#eee"/>
   <circle id="kite" r="16"/><circle id="bird" r="16"/>`,
);

/** A fader that no group holds. */
const TIDE = drawing(
  3000,
  600,
  `<path id="shore" d="M9 99H300"/><circle id="boat" data-velmora="o2p(path:shore, trig:touch)" r="16"/>`,
);

async function enter(): Promise<Page> {
  const page = await stage.enter("wind");
  await page.waitForSelector(".launcher-toggle");
  // The list of all who are here comes after where the room has its pads.
  await page.waitForFunction("clients.length");
  return page;
}

interface Place {
  readonly x: number;
  readonly y: number;
}

const placeOf = (page: Page, handle: string) =>
  page.evaluate<Place>(`_controlXYPads.wind.captureState().${handle}`);

const status = (page: Page) => page.locator(".controlxy-launcher-seq-status").textContent();

/** In the middle of an element, however fast that flies. */
const touch = (page: Page, type: string, id: string) =>
  page.evaluate(
    ([type, id]) => {
      const element = document.getElementById(id!)!;
      const { x, y, width, height } = element.getBoundingClientRect();
      const [clientX, clientY] = [x + width / 2, y + height / 2];
      element.dispatchEvent(new PointerEvent(type!, { bubbles: true, clientX, clientY, pointerId: 7 }));
    },
    [type, id],
  );

const PLAY_ROUND = `controlXYPresets.generateCircle("round", { uid: "wind", handleId: "kite", steps: 8 });
  controlXYPresets.playSequence("round", { dur: 0.4, loop: true })`;

test("a pattern plays on every screen, leaves what a hand holds, and ends for all where anybody stops it", async () => {
  const [ada, ben] = [await enter(), await enter()];
  // Only Ada keeps it.
  await ada.evaluate(PLAY_ROUND);
  await expect.poll(() => status(ben)).toBe("[>] round");
  const eva = await enter();
  await expect.poll(() => status(eva)).toBe("[>] round");

  // Ben holds the kite still while the pattern goes on.
  await touch(ben, "pointerdown", "kite");
  await touch(ben, "pointermove", "wind");
  const held = await placeOf(ben, "kite");
  expect(held.x).toBeCloseTo(0.5, 1);
  await expect.poll(() => Promise.all([ada, eva].map((page) => placeOf(page, "kite")))).toEqual([held, held]);
  for (let time = 0; time < 10; time++) {
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(await Promise.all([ada, ben, eva].map((page) => placeOf(page, "kite")))).toEqual([
      held,
      held,
      held,
    ]);
  }
  await touch(ben, "pointerup", "wind");
  await expect.poll(() => placeOf(ben, "kite")).not.toEqual(held);

  // It goes on without the one who has begun it, and for who comes back.
  await ada.reload();
  await ada.waitForSelector(".launcher-toggle");
  await expect.poll(() => status(ada)).toBe("[>] round");
  await ada.close();
  const moving = await placeOf(eva, "kite");
  await expect.poll(() => placeOf(eva, "kite")).not.toEqual(moving);

  await eva.locator(".launcher-toggle").click();
  await eva.locator('[data-action="seq-stop"]').click();
  await expect.poll(() => Promise.all([ben, eva].map(status))).toEqual(["", ""]);
  const last = await placeOf(eva, "kite");
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const after = await Promise.all([ben, eva, await enter()].map((page) => placeOf(page, "kite")));
  expect(after).toEqual([last, last, last]);
});

test("a pattern ends on every screen where anybody goes back to the start, and all find the handle in one place", async () => {
  const pages = [await enter(), await enter()];
  await pages[0]!.waitForFunction("clients?.some(({ leader }) => leader)");
  await pages[0]!.evaluate(PLAY_ROUND);
  await expect.poll(() => Promise.all(pages.map(status))).toEqual(["[>] round", "[>] round"]);
  await pages[1]!.evaluate("rewindToStart()");
  await expect.poll(() => Promise.all(pages.map(status))).toEqual(["", ""]);
  pages.push(await enter());
  const [first, ...others] = await Promise.all(pages.map((page) => placeOf(page, "kite")));
  expect(others).toEqual([first, first]);
});

test("who has gone apart from the others reads so until they come back, and finds everything where they have it", async () => {
  const [ada, ben] = [await enter(), await enter()];
  const fly = async (page: Page) => {
    await touch(page, "pointerdown", "bird");
    await touch(page, "pointermove", "wind");
    await touch(page, "pointerup", "wind");
  };
  const put = (page: Page, x: number) => page.evaluate(`_controlXYPads.wind.setPosition("bird", ${x}, 0)`);
  await ben.evaluate("controlXYPresets._shared.setPresetScope('composition')");
  await put(ben, 0.1);
  await fly(ben);
  await put(ada, 0.2);
  await ben.reload();
  await ben.waitForSelector(".launcher-toggle");
  expect((await placeOf(ada, "bird")).x).toBe(0.2);
  await fly(ada);
  const { x, y } = await placeOf(ada, "bird");
  await put(ben, 0.9);
  await ben.getByRole("button", { name: "Move for all" }).click();
  await expect.poll(() => placeOf(ben, "bird")).toEqual({ x, y });
  const sign = ben.locator("#apart-sign");
  expect(await sign.isVisible()).toBe(false);

  await ben.evaluate("loadProject('tide')");
  await ben.waitForSelector("[role=slider]");
  await ben.evaluate("controlXYPresets._shared.setPresetScope('composition')");
  await sign.waitFor();
});
