import type { Page } from "playwright-core";
import { closeBrowser, openStage, writeProject } from "../tests/stage.ts";
import { traceWhile } from "./frames.ts";
import { type Measures, percentile } from "./measure.ts";
import { PATHS, richDrawing } from "./rich.drawing.ts";

const STRETCHES = 4;
const STRETCH_MS = 3000;

/** How much slower than here the page's own thread is, and how many frames a second it is to show all the same. */
const DEVICES = [
  { name: "laptop", slowness: 1, frames: 60 },
  { name: "tablet", slowness: 4, frames: 30 },
] as const;

/**
 * A rich drawing scrolls, and some of its shapes move. What counts is the work of the page's own thread, from script to
 * paint: without a graphics card, frames themselves say more of this machine than of the page.
 */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeProject(stage.projectsDir, "rich", { "score.svg": richDrawing() }, { duration_minutes: 2 });
    const page = await stage.enter("?project=rich");
    await page.waitForSelector(".shows-pictures", { state: "attached", timeout: 120_000 });
    await page.evaluate("startPlayback()");
    const work = await timeWork(page);
    return DEVICES.map(({ name, slowness, frames }) => ({
      what: `the page's work for a frame of a scrolling drawing with ${PATHS} paths, on a ${name}`,
      seen: `half under ${(work * slowness).toFixed(1)} ms`,
      limit: `${(1000 / frames).toFixed(1)} ms, for ${frames} frames a second`,
      holds: work * slowness < 1000 / frames,
    }));
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** Milliseconds, in the calmest of a few stretches. */
async function timeWork(page: Page): Promise<number> {
  const halves: number[] = [];
  for (let stretch = 0; stretch < STRETCHES; stretch++) {
    const trace = await traceWhile(page, ["cc"], () => page.waitForTimeout(STRETCH_MS));
    const times = trace.flatMap(({ name, tdur }) =>
      name === "ProxyMain::BeginMainFrame" && tdur ? [tdur / 1000] : [],
    );
    halves.push(percentile(times, 0.5));
  }
  return Math.min(...halves);
}
