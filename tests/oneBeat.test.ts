import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

/** Nobody hears two clicks in so little time. */
const ONE_CLICK_MS = 3;
const CLICKS = 6;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  const cue = `<circle data-velmora="metro(uid:pulse, bpm:150, audio:1, osc:1)" cx="105" cy="100" r="5"/>`;
  await writeProject(
    stage.projectsDir,
    "pulse",
    { "score.svg": drawing(12_000, 200, cue) },
    { duration_minutes: 2 },
  );
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** A page that writes down when its clicks are heard, by the clock of the machine that all pages share. */
async function enter(): Promise<Page> {
  const page = await stage.enter("?project=pulse");
  await page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));
  await page.evaluate(() => {
    const clicks: number[] = [];
    const { start } = OscillatorNode.prototype;
    OscillatorNode.prototype.start = function (this: OscillatorNode, when = 0) {
      const { contextTime = 0, performanceTime = 0 } = (this.context as AudioContext).getOutputTimestamp();
      // What begins at once is no click.
      if (when > 0) clicks.push(performance.timeOrigin + performanceTime + (when - contextTime) * 1000);
      start.call(this, when);
    };
    Object.assign(globalThis, { clicks });
  });
  // Browsers let nothing sound before that.
  await page.mouse.click(600, 650);
  return page;
}

/** As a tab behind others: no frames, and timers that come a second late. */
const hide = (page: Page) =>
  page.evaluate(() => {
    Object.defineProperty(document, "hidden", { value: true });
    document.dispatchEvent(new Event("visibilitychange"));
    const wait = setTimeout;
    const late = (task: () => void, ms = 0) => wait(task, Math.ceil(ms / 1000 + 1) * 1000);
    Object.assign(globalThis, { setTimeout: late });
  });

const clicksOf = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "clicks") as number[]);

/** How far the last clicks of one page are from the nearest of the other, in ms; Infinity before there are any. */
async function apart(one: Page, other: Page): Promise<number> {
  const [clicks, others] = await Promise.all([clicksOf(one), clicksOf(other)]);
  // The last ones may be still to come on the other page.
  const last = clicks.slice(-CLICKS - 2, -2);
  if (last.length < CLICKS) return Number.POSITIVE_INFINITY;
  return Math.max(...last.map((at) => Math.min(...others.map((click) => Math.abs(click - at)))));
}

const expectOneBeat = (one: Page, other: Page) =>
  vi.waitFor(async () => expect(await apart(one, other)).toBeLessThan(ONE_CLICK_MS), {
    timeout: 20_000,
    interval: 200,
  });

test("metronomes click as one, also on a hidden page and on one that comes later", async () => {
  const first = await enter();
  const hidden = await enter();
  await hide(hidden);
  await first.click("#toggle-button");
  await expectOneBeat(first, hidden);
  const late = await enter();
  await expectOneBeat(late, first);

  // All pages tell outside software, which hears each beat once.
  const beats = stage.heard.map(({ args }) => args[0]);
  expect(beats.length).toBeGreaterThan(CLICKS);
  expect(beats).toEqual(beats.map((_, index) => (index % 4) + 1));
});
