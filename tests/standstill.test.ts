/*
 * Interrupts pages in three ways, by a busy main thread, by stopped processes and by a dead line,
 * and checks what outside software hears afterwards. The first group of cases looks at which
 * missed notes are sent late. The second checks that a loop in the score goes on, even if the
 * score's end has passed meanwhile. The ways of interrupting take the same leading arguments, so
 * that each case can name its own.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { type Cable, closeBrowser, drawing, openStage, writeProject, writeTicking } from "./stage.ts";

afterAll(closeBrowser);

const STANDSTILL_MS = 2500;

const beBusy = (page: Page, duration = STANDSTILL_MS) =>
  page.evaluate((ms) => {
    const end = performance.now() + ms;
    while (performance.now() < end);
  }, duration);

/** All threads of the page stand still, as in a device that sleeps. */
async function sleep(page: Page, duration = STANDSTILL_MS): Promise<void> {
  const inspector = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await inspector.send("SystemInfo.getProcessInfo");
  // Every renderer of the browser is stopped, not just this page's, so with two screens both
  // sleep.
  const pages = processInfo.filter(({ type }) => type === "renderer");
  for (const { id } of pages) process.kill(id, "SIGSTOP");
  await new Promise((resolve) => setTimeout(resolve, duration));
  for (const { id } of pages) process.kill(id, "SIGCONT");
}

/** What lies in the midst of the standstill. */
const MISSED = [5, 6, 7];

test.each([
  ["was busy for seconds sends what it has missed, late and in order", beBusy, MISSED],
  ["has slept sends nothing of what the others have played meanwhile", sleep, []],
])("a page that %s", async (_, standStill, sent) => {
  const stage = await openStage();
  await writeTicking(stage.projectsDir, 120);
  const other = new WebSocket(`${stage.address.replace("http", "ws")}?opens=ticking`);
  const page = await stage.enter("ticking");
  await page.click("#toggle-button");
  const ticks = () => stage.heard.map(({ args }) => Number(args[1]));
  // Looks every 10 ms, so that the standstill begins close to the third note.
  await vi.waitFor(() => expect(ticks()).toContain(3), { timeout: 10_000, interval: 10 });
  await standStill(page);
  // Note 12 is due some 2 s after the standstill has ended, which leaves time for late notes to
  // arrive before they are judged.
  await vi.waitFor(() => expect(ticks()).toContain(12), { timeout: 10_000 });
  expect(ticks().filter((tick) => MISSED.includes(tick))).toEqual(sent);
  expect(ticks()).toEqual(ticks().toSorted((a, b) => a - b));
  other.close();
  await stage.close();
});

/** Meanwhile the room plays on to the end without its pages. */
async function loseLine(_: Page, duration: number, cable: Cable): Promise<void> {
  // The cable is shared by all pages of the test, so this cuts off each of them.
  cable.cut();
  // A page gives up its connection after five seconds without a word.
  await new Promise((resolve) => setTimeout(resolve, 5000 + duration));
  cable.mend();
}

// A score has 100 px a second. The loop's cue at 250 leads back to A at 50, so the note at 100
// returns about every 2 s. With 4 seconds in all, a standstill of 3.5 s that begins just after 200
// outlasts the end; with 60 it does not.
test.each([
  ["its only screen was busy", 1, beBusy, "page(Pseq(calm:0.5, 1), after:nav(scroll@A))", 60],
  ["its only screen was busy until the end of its score", 1, beBusy, "nav(jump@A)", 4],
  ["its only screen has slept until the end of its score", 1, sleep, "nav(jump@A)", 4],
  ["both its screens have slept until its end", 2, sleep, "nav(jump@A)", 4],
  ["its only screen has lost its line until the end of its score", 1, loseLine, "nav(jump@A)", 4],
  ["both its screens have lost their line", 2, loseLine, "nav(jump@A)", 4],
])("a loop goes on after %s", async (_, screens, interrupt, cue, seconds) => {
  const stage = await openStage();
  const score = drawing(
    seconds * 100,
    100,
    `<rect id="rehearsal_A" x="50" width="5" height="5"/>
     <rect x="100" width="5" height="5" data-velmora="osc(addr:round)"/>
     <rect x="250" width="5" height="5" data-velmora="${cue}"/>`,
  );
  const drawings = { "score.svg": score, "pages/calm.svg": drawing(100, 100, "") };
  await writeProject(stage.projectsDir, "loop", drawings, { duration_minutes: seconds / 60 });
  const cable = await stage.layCable();
  const pages = await Promise.all(
    Array.from({ length: screens }, () => stage.enter("loop", { port: cable.port })),
  );
  await pages[0]!.click("#toggle-button");
  // All pages must be past the note at 100 and still short of the cue at 250 when the interruption
  // begins.
  for (const page of pages) await page.waitForFunction("playheadX > 200");
  await interrupt(pages[0]!, 3500, cable);
  const before = stage.heard.length;
  // At least three more notes. One could be a late leftover, but several need the loop to be
  // running.
  await vi.waitFor(() => expect(stage.heard.length).toBeGreaterThan(before + 2), { timeout: 20_000 });
  await stage.close();
});
