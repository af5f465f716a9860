import { join } from "node:path";
import type { Page } from "playwright-core";
import { closeBrowser, openStage } from "../tests/stage.ts";
import { watchWork, writeScore } from "./frames.ts";
import type { Measure, Measures } from "./measure.ts";
import { openWritten } from "./zoom.ts";

/** Until a page that has been opened has come to rest. */
const SETTLED_MS = 5000;
const SECONDS = 2;
const ROUNDS = 5;
/** Times the work of an empty page that does nothing but ask for its frames. */
const MOST = 1.5;

/** What a page takes of its device while the score stands still, as through a long pause on a tablet's battery. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeScore(join(stage.projectsDir, "dense"), "horizontal", { hasCues: false });
    const dense = await stage.enter("?project=dense");
    const written = await openWritten(stage);
    const empty = await stage.enter("client/pages/score/styles/theme.css");
    await empty.evaluate(() => {
      const draw = () => void requestAnimationFrame(draw);
      draw();
    });
    await written.waitForTimeout(SETTLED_MS);
    const limit = (await timeSecond(empty)) * MOST;
    return [
      compare("a score that stands still", await timeSecond(dense), limit),
      compare("the same with 300 notes and 2000 strokes", await timeSecond(written), limit),
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** Milliseconds of work in a second. The calmest of a few rounds tells. */
async function timeSecond(page: Page): Promise<number> {
  await page.bringToFront();
  const timeAtWork = await watchWork(page);
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const before = await timeAtWork();
    await page.waitForTimeout(SECONDS * 1000);
    rounds.push(((await timeAtWork()) - before) / SECONDS);
  }
  return Math.min(...rounds);
}

function compare(what: string, work: number, limit: number): Measure {
  return {
    what: `work of ${what}`,
    seen: `${work.toFixed(1)} ms a second`,
    limit: `${limit.toFixed(1)} ms, ${MOST} times that of an empty page that asks for its frames`,
    holds: work < limit,
  };
}
