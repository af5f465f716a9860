import { once } from "node:events";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { WebSocket } from "ws";
import { closeBrowser, openStage, type Stage } from "../tests/stage.ts";
import { watchWork, writeScore } from "./frames.ts";
import { timeMoves, watchMoves } from "./hands.ts";
import { type Measure, type Measures, percentile } from "./measure.ts";

const STROKES = 2000;
const POINTS = 60;
const ROUNDS = 5;
/** More than on a score without ink. */
const LAG_LIMIT_MS = 4;
const SENT = 60;
/** Of the time that another page has for a frame. */
const COST_LIMIT_MS = 4;

/** A pen on a dense score that is full of ink, and what its strokes cost whoever reads the same score. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const [empty, full] = [await open(stage, 0), await open(stage, STROKES)];
    return [await measurePen(empty, full), await measureReader(stage, full)];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

async function open(stage: Stage, strokes: number): Promise<Page> {
  const project = `ink${strokes}`;
  const folder = join(stage.projectsDir, project);
  await writeScore(folder, "horizontal", { hasCues: false });
  const items = Array.from({ length: strokes }, (_, index) => strokeAt(`old${index}`, index * 19));
  await writeFile(join(folder, "annotations.json"), JSON.stringify({ version: 1, items }));
  const page = await stage.enter(`?project=${project}`);
  await page.waitForFunction(
    (count) => document.querySelectorAll("#velmora-drawing-overlay path").length === count,
    strokes,
  );
  await page.waitForFunction("_projectLoaded");
  return page;
}

/** Half a window long. */
export function strokeAt(id: string, x: number) {
  const points = Array.from({ length: POINTS }, (_, index) => ({
    x: x + index * 8.123456789,
    y: 500 + 400 * Math.sin(x + index / 5),
    p: 0.5,
  }));
  return {
    id,
    kind: "stroke",
    text: "",
    scope: "shared",
    createdAt: 1,
    updatedAt: 1,
    author: { id: "bench", label: "Bench" },
    anchor: { mode: "scroll" },
    placement: { space: "score" },
    stroke: { points, color: "#44aaff", width: 3, opacity: 1, groupId: "grp_bench" },
  };
}

async function measurePen(empty: Page, full: Page): Promise<Measure> {
  const times = new Map<Page, number[]>([empty, full].map((page) => [page, []]));
  for (const page of times.keys()) {
    await page.evaluate(watchMoves);
    await page.evaluate("playheadX = 20_000");
  }
  // In turns, so that whatever else the machine does meets both. The calmest round of each tells.
  for (let round = 0; round < ROUNDS; round++) {
    for (const [page, seen] of times) {
      await page.evaluate("velmoraDrawing.setDrawMode(true)");
      seen.push(await timeMoves(page));
      await page.evaluate("velmoraDrawing.setDrawMode(false)");
    }
  }
  const [alone, lag] = [Math.min(...times.get(empty)!), Math.min(...times.get(full)!)];
  return {
    what: `from a pen's move to the drawn line with ${STROKES} strokes on the score`,
    seen: `${lag.toFixed(1)} ms (${alone.toFixed(1)} ms without them)`,
    limit: `${LAG_LIMIT_MS} ms more`,
    holds: lag <= alone + LAG_LIMIT_MS,
  };
}

/** What a stroke of somebody else takes of a page's time, its drawing included. */
async function measureReader(stage: Stage, page: Page): Promise<Measure> {
  const performer = new WebSocket(stage.address.replace("http", "ws"));
  await once(performer, "open");
  const timeAtWork = await watchWork(page);
  const costs: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const spent: number[] = [];
    for (const isDrawing of [false, true]) {
      const before = await timeAtWork();
      for (let index = 0; index < SENT; index++) {
        const item = strokeAt(`new${round}-${index}`, 20_000 + index * 10);
        const message = { type: "annotation_add", project: `ink${STROKES}`, item };
        if (isDrawing) performer.send(JSON.stringify(message));
        await new Promise((resolve) => setTimeout(resolve, 1000 / SENT));
      }
      spent.push((await timeAtWork()) - before);
    }
    costs.push((spent[1]! - spent[0]!) / SENT);
  }
  const drawn = await page.locator("#velmora-drawing-overlay path[data-stroke-id^=new]").count();
  performer.terminate();
  const cost = percentile(costs, 0.5);
  return {
    what: `a stroke's cost to each other page, beside ${STROKES} strokes`,
    seen: `${cost.toFixed(1)} ms`,
    limit: `${COST_LIMIT_MS} ms`,
    holds: cost < COST_LIMIT_MS && drawn === ROUNDS * SENT,
  };
}
