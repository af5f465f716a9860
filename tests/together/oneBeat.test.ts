/*
 * Checks that metronomes on several pages click at the same moments, even when one page is hidden
 * or joins late, and that outside software hears one unbroken count. Pages enter the same project,
 * one starts the transport, and their clicks are compared in pairs until six in a row lie close
 * enough.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { clicksApart, enterMetronome, writeMetronome } from "../clicks.ts";
import { AS_ONE_MS, closeBrowser, openStage, type Stage } from "../stage.ts";

const CLICKS = 6;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  await writeMetronome(stage.projectsDir);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** As a tab behind others: no frames, and timers that come a second late. */
const hide = (page: Page) =>
  page.evaluate(() => {
    Object.defineProperty(document, "hidden", { value: true });
    document.dispatchEvent(new Event("visibilitychange"));
    const wait = setTimeout;
    // Rounds up to whole seconds after adding one, so 0 ms becomes 1000 and 250 ms becomes 2000.
    // It calls the setTimeout saved above, as the global one is replaced.
    const late = (task: () => void, ms = 0) => wait(task, Math.ceil(ms / 1000 + 1) * 1000);
    Object.assign(globalThis, { setTimeout: late });
  });

const expectOneBeat = (one: Page, other: Page) =>
  vi.waitFor(
    async () => {
      const differences = await clicksApart(one, other, CLICKS);
      // The count comes first because the maximum of an empty list is -Infinity, which would pass
      // as perfect.
      expect(differences).toHaveLength(CLICKS);
      expect(Math.max(...differences)).toBeLessThan(AS_ONE_MS);
    },
    { timeout: 20_000, interval: 200 },
  );

test("metronomes click as one, also on a hidden page and on one that comes later", async () => {
  const first = await enterMetronome(stage);
  const hidden = await enterMetronome(stage);
  await hide(hidden);
  await first.click("#toggle-button");
  await expectOneBeat(first, hidden);
  const late = await enterMetronome(stage);
  await expectOneBeat(late, first);

  // All pages tell outside software, which hears each beat once.
  const beats = stage.heard.map(({ args }) => args[0]);
  expect(beats.length).toBeGreaterThan(CLICKS);
  // The expected count is 1, 2, 3, 4, 1 and so on. A beat sent twice or left out shifts what
  // follows and fails.
  expect(beats).toEqual(beats.map((_, index) => (index % 4) + 1));
});
