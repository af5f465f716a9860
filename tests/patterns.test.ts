import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

const SCORE = drawing(
  3000,
  600,
  `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:[kite, bird])" x="20" y="60" width="300" height="300" fill="#eee"/>
   <circle id="kite" r="16"/><circle id="bird" r="16"/>`,
);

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

test("a pattern plays on every screen, leaves what a hand holds, and ends for all where anybody stops it", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "wind", { "score.svg": SCORE });
  const enter = async () => {
    const page = await stage.enter("?project=wind");
    await page.waitForSelector(".controlxy-launcher");
    await page.waitForFunction("window._projectLoaded");
    return page;
  };
  const [ada, ben] = [await enter(), await enter()];
  // Only Ada keeps it.
  await ada.evaluate(`controlXYPresets.generateCircle("round", { uid: "wind", handleId: "kite", steps: 8 });
    controlXYPresets.playSequence("round", { dur: 0.4, loop: true })`);
  await expect.poll(() => status(ben)).toBe("[>] round");
  const eva = await enter();
  await expect.poll(() => status(eva)).toBe("[>] round");

  // Ben holds the kite still while the pattern goes on.
  await touch(ben, "pointerdown", "kite");
  await touch(ben, "pointermove", "wind");
  const held = await placeOf(ben, "kite");
  expect(held.x).toBeCloseTo(0.5, 1);
  await expect.poll(() => placeOf(ada, "kite")).toEqual(held);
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
  await ada.waitForSelector(".controlxy-launcher");
  await expect.poll(() => status(ada)).toBe("[>] round");
  await ada.close();
  const moving = await placeOf(eva, "kite");
  await expect.poll(() => placeOf(eva, "kite")).not.toEqual(moving);

  await eva.locator('[data-action="seq-stop"]').click();
  await expect.poll(() => Promise.all([ben, eva].map(status))).toEqual(["", ""]);
  const last = await placeOf(eva, "kite");
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const after = await Promise.all([ben, eva, await enter()].map((page) => placeOf(page, "kite")));
  expect(after).toEqual([last, last, last]);
  await stage.close();
});
