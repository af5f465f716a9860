/*
 * Three pages play one project of numbered notes, and outside software must get each number once
 * and in order. The first page's line is cut and mended, the second is frozen and then closed, and
 * after each step `hearMore` waits until further notes have come. The whole record is judged at
 * the end, so a gap or a double from any step shows.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, openStage, type Stage, writeTicking } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeTicking(stage.projectsDir, 60);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** The page's browser goes on, and answers whoever asks for it. */
const freeze = (page: Page, ms: number) =>
  page.evaluate((time) => {
    // An empty loop keeps the page's main thread from doing anything else.
    for (const end = performance.now() + time; performance.now() < end; );
  }, ms);

test("outside software hears every note once while the pages that speak for all fail one by one", async () => {
  const cable = await stage.layCable();
  await stage.enter("ticking", { port: cable.port });
  const [phone, laptop] = [await stage.enter("ticking"), await stage.enter("ticking")];
  const ticks = () => stage.heard.map(({ args }) => Number(args[1]));
  const hearMore = (count: number) => {
    // Counted from the moment of the call, so notes heard earlier do not help.
    const wanted = ticks().length + count;
    return vi.waitFor(() => expect(ticks().length).toBeGreaterThanOrEqual(wanted), { timeout: 10_000 });
  };

  await laptop.click("#toggle-button");
  await hearMore(4);
  cable.cut();
  await hearMore(8);
  cable.mend();
  await hearMore(2);
  await freeze(phone, 2500);
  await hearMore(2);
  await phone.close();
  await hearMore(4);

  expect(ticks()).toEqual(ticks().map((_, index) => index + 1));
  // The first note has none before it and counts as a wait of 0. Notes are 500 ms apart, so a
  // change of speaker may cost less than four of them.
  const waits = stage.heard.map(({ at }, index) => at - (stage.heard[index - 1]?.at ?? at));
  expect(Math.max(...waits)).toBeLessThan(2000);
});
