/*
 * Makes sure that a score which sends itself elsewhere does so once for the whole room, though
 * several screens reach the same cue. The pages play the score while the tests delay a line, block
 * a page, reload one or save the drawing. An extra listener records what the room says, and the
 * recorded jumps or pauses are counted at the end. All tests share one stage, so each writes a
 * project under a name of its own.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { listenTo } from "./listenTo.ts";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

const stage = await openStage();
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

/** Ms that packets take on a Wi-Fi, there and back. */
const DELAY = 40;

test("the score leads all screens on once, though it is saved meanwhile, a line is slow and a device late", async () => {
  // The way through this score is fixed: the text at 100 leads to B at 2000, the page cue at 2003
  // follows almost at once, and when the page is over it leads to C at 4000. The colour has no
  // part in this and only shows which saving a screen has.
  const score = (colour: string) =>
    drawing(
      6000,
      100,
      `<rect id="words" fill="${colour}" data-velmora="text(cycle:[soft], dur:4, next:'nav(scroll@B)')" x="100" width="9" height="9"/>
      <text id="rehearsal_B" x="2000" y="90">B</text><text id="rehearsal_C" x="4000" y="90">C</text>
      <rect id="turn" data-velmora="page(leaf:2, after:nav(scroll@C))" x="2003" width="9" height="9"/>`,
    );
  const drawings = { "score.svg": score("red"), "pages/leaf.svg": drawing(9, 9, "") };
  await writeProject(stage.projectsDir, "piece", drawings, { duration_minutes: 1 });
  const cable = await stage.layCable();
  // What is held back goes through at the next turn of the timer, so a packet is up to 40 ms late
  // but is not lost.
  const slow = setInterval(() => {
    cable.mend();
    cable.hold();
  }, DELAY);
  const [far, near] = [await stage.enter("piece", { port: cable.port }), await stage.enter("piece")];
  // Listens from before the start, as it hears nothing of what was said earlier.
  const room = listenTo(stage, "piece");

  await far.click("#toggle-button");
  for (const page of [far, near]) await page.waitForFunction("activeCueTexts.size > 0");
  // Saved while the text is still running, so the cue that is to lead on belongs to a drawing that
  // is replaced under it.
  await writeFile(join(stage.projectsDir, "piece/score.svg"), score("blue"));
  for (const page of [far, near]) await page.waitForSelector("#words[fill=blue]", { state: "attached" });
  await near.waitForFunction("playheadX > 400");
  // Blocks the page for 1.5 seconds. The text begins at 100 and lasts 4 seconds, so it ends near
  // 500, while the page stands still from 400 to about 550 and notices the end late.
  await near.evaluate("{ const end = performance.now() + 1500; while (performance.now() < end); }");

  for (const page of [far, near]) await page.waitForFunction("pageState.current === 'leaf'");
  for (const page of [far, near]) await page.waitForFunction("isPlaying && playheadX > 4100");
  // A second screen that led on by itself would add a 2000 or a 4000 to the list.
  expect(room.jumps()).toEqual([2000, 4000]);
  room.close();
  clearInterval(slow);
  cable.mend();
});

test("a score that turns round rests once, also where somebody reloads as it plays backwards", async () => {
  const cue = (x: number, text: string) => `<rect data-velmora="${text}" x="${x}" width="2" height="9"/>`;
  // The score plays to 600, turns, runs back to 100, turns again and passes 600 to the pause at
  // 700. Only then can it get beyond 750.
  const cues = `${cue(100, "speed(1)")}${cue(600, "speed(-1, loop:1)")}${cue(700, "pause(dur:1)")}`;
  await writeProject(
    stage.projectsDir,
    "round",
    { "score.svg": drawing(6000, 100, cues) },
    { duration_minutes: 1 },
  );
  const pages = [await stage.enter("round"), await stage.enter("round")] as const;
  const room = listenTo(stage, "round");
  await pages[0].click("#toggle-button");
  await pages[1].waitForFunction("speedMultiplier < 0");
  // The reloaded page has to learn from the room that the score is on its way back, and that the
  // turn at 600 has been used.
  await pages[1].reload();
  for (const page of pages) await page.waitForFunction("isPlaying && playheadX > 750");
  expect(room.all("cue_pause")).toHaveLength(1);
  room.close();
});

test.each([
  ["before", 2100],
  ["during", 2350],
])(
  "a device that was led on alone, behind a line that hung until %s a text, leads on with the others",
  async (when, place) => {
    // Each row of the table gets its own project, since the stage is shared and the room of the
    // first run would otherwise be met again.
    const project = `hung ${when}`;
    const cue = (x: number, text: string) => `<rect data-velmora="${text}" x="${x}" width="9" height="9"/>`;
    const mark = (x: number, name: string) => `<text id="rehearsal_${name}" x="${x}" y="90">${name}</text>`;
    const cues = `${cue(300, "stopwatch(dur:1, next:'nav(scroll@B)')")}${cue(2300, "text(cycle:[soft], dur:1, next:'nav(scroll@C)')")}`;
    const score = drawing(6000, 100, `${cues}${mark(2000, "B")}${mark(4000, "C")}`);
    await writeProject(stage.projectsDir, project, { "score.svg": score }, { duration_minutes: 1 });
    const cable = await stage.layCable();
    const far = await stage.enter(project, { port: cable.port });
    const near = await stage.enter(project);
    const room = listenTo(stage, project);
    await near.click("#toggle-button");
    await near.waitForFunction("playheadX > 250");
    // The line hangs shortly before the stopwatch at 300, so the far page does not hear what the
    // near one does there and has to lead itself on to B.
    cable.hold();
    // The text stands at 2300 and lasts a second, until about 2400. At 2100 the line is back
    // before it begins, at 2350 in the middle of it.
    await near.waitForFunction((x) => Reflect.get(globalThis, "playheadX") > x, place);
    cable.mend();
    for (const page of [far, near]) await page.waitForFunction("isPlaying && playheadX > 4300");
    expect(room.jumps()).toEqual([2000, 4000]);
    room.close();
  },
);

test("a score that leads elsewhere to wait there stands on every screen until somebody plays on", async () => {
  const marks = `<text id="rehearsal_A" x="1000" y="90">A</text>`;
  const cue = `<rect data-velmora="nav(scrollPaused@A)" x="200" width="2" height="9"/>`;
  await writeProject(
    stage.projectsDir,
    "wait",
    { "score.svg": drawing(6000, 100, marks + cue) },
    { duration_minutes: 1 },
  );
  const pages = [await stage.enter("wait"), await stage.enter("wait")] as const;
  await pages[0].click("#toggle-button");
  for (const page of pages) await page.waitForFunction("playheadX > 900");
  // The room has spoken several times by then.
  await pages[0].waitForTimeout(1000);
  for (const page of pages) {
    // Divided by ten and rounded, every place from 995 up to 1005 counts as 100, so a small
    // difference between the screens does no harm.
    expect(await page.evaluate("[isPlaying, Math.round(playheadX / 10)]")).toEqual([false, 100]);
  }
  // The other page starts the score this time, to show that the wait can be ended from any screen
  // and ends for both.
  await pages[1].click("#toggle-button");
  for (const page of pages) await page.waitForFunction("isPlaying && playheadX > 1100");
});
