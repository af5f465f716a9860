import type { Page } from "playwright-core";
import { drawing, type Stage, writeProject } from "./stage.ts";

/** A score with one metronome near its beginning. */
export async function writeMetronome(projectsDir: string): Promise<void> {
  const sign = `<circle data-velmora="metro(uid:pulse, bpm:150, audio:1, osc:1)" cx="105" cy="100" r="5"/>`;
  const score = drawing(12_000, 200, sign);
  await writeProject(projectsDir, "pulse", { "score.svg": score }, { duration_minutes: 2 });
}

/** Opens it on a page that writes down when each of its clicks is heard. */
export async function enterMetronome(stage: Stage): Promise<Page> {
  const page = await stage.enter("pulse");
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

/** How far the last clicks of one page are from the nearest of the other, in ms by the clock of their machine. */
export async function clicksApart(one: Page, other: Page, count: number): Promise<number[]> {
  const [clicks, others] = await Promise.all([one, other].map(clicksOf));
  // The newest may be still to come on the other page.
  const last = clicks!.slice(-count - 2, -2);
  return last.map((at) => Math.min(...others!.map((click) => Math.abs(click - at))));
}

const clicksOf = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "clicks") as number[]);
