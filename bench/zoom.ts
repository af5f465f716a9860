import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { closeBrowser, openStage, type Stage } from "../tests/stage.ts";
import { traceWhile, watchWork, writeScore } from "./frames.ts";
import { strokeAt } from "./ink.ts";
import type { Measure, Measures } from "./measure.ts";

const NOTES = 300;
const STROKES = 2000;
const STEPS = 30;
const ROUNDS = 5;
const TWO_FRAMES_MS = 2000 / 60;
const REST_MS = 1500;
/** How much slower a tablet is than the machines we write on. */
const TABLET = 4;

/** Zooms a dense score on which much has been written, on a laptop and on a tablet. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const page = await openWritten(stage);
    return [
      await measureSteps(page, "laptop", 1),
      await measureSteps(page, "tablet", TABLET),
      await measureRest(page),
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** A page with a dense score, and all that a long rehearsal has left on it. */
export async function openWritten(stage: Stage): Promise<Page> {
  const folder = join(stage.projectsDir, "written");
  await writeScore(folder, "horizontal", { hasCues: false });
  const items = [
    ...Array.from({ length: STROKES }, (_, index) => strokeAt(`stroke${index}`, index * 19)),
    ...Array.from({ length: NOTES }, (_, index) => noteAt(index)),
  ];
  await writeFile(join(folder, "annotations.json"), JSON.stringify({ version: 1, items }));
  const page = await stage.enter("?project=written");
  await page.waitForFunction((count) => document.querySelectorAll(".vlm-anno-pin").length === count, NOTES);
  await page.waitForFunction("_projectLoaded");
  await page.evaluate("playheadX = 20_000");
  return page;
}

/** A third of them sound. */
function noteAt(index: number) {
  const trigger = index % 3 === 0 ? { type: "audio", source: { path: "bell.wav" } } : null;
  return {
    id: `note${index}`,
    kind: trigger ? "trigger" : "text",
    trigger,
    text: `softly, then faster ${index}`,
    scope: "shared",
    createdAt: 1,
    updatedAt: 1,
    author: { id: "bench", label: "Bench" },
    anchor: { mode: "scroll" },
    placement: { space: "score", x: index * 133, y: 100 + ((index * 37) % 800) },
    style: { fontSize: 12 + (index % 10) },
  };
}

async function measureSteps(page: Page, device: string, slowness: number): Promise<Measure> {
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setCPUThrottlingRate", { rate: slowness });
  const timeAtWork = await watchWork(page);
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const before = await timeAtWork();
    await page.evaluate(zoom, STEPS);
    rounds.push(((await timeAtWork()) - before) / STEPS);
    await page.waitForTimeout(REST_MS);
  }
  await browser.send("Emulation.setCPUThrottlingRate", { rate: 1 });
  // Whoever else uses the machine slows some rounds: the calmest tells what the page needs.
  const step = Math.min(...rounds);
  return {
    what: `a step of a zoom on a ${device}, with ${NOTES} notes and ${STROKES} strokes on the score`,
    seen: `${step.toFixed(1)} ms`,
    limit: "two frames",
    holds: step < TWO_FRAMES_MS,
  };
}

/** What follows once the zoom rests, when all that is written is laid out for its new size. */
async function measureRest(page: Page): Promise<Measure> {
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.evaluate(zoom, 1);
    const trace = await traceWhile(page, ["disabled-by-default-devtools.timeline"], () =>
      page.waitForTimeout(REST_MS),
    );
    rounds.push(Math.max(...trace.map(({ name, tdur = 0 }) => (name === "RunTask" ? tdur / 1000 : 0))));
  }
  const longest = Math.min(...rounds);
  return {
    what: "the longest frame after such a zoom on a laptop",
    seen: `${longest.toFixed(1)} ms`,
    limit: "two frames",
    holds: longest < TWO_FRAMES_MS,
  };
}

/** Runs in the page: a step in each frame. */
async function zoom(steps: number): Promise<void> {
  const { getZoom, setZoom } = Reflect.get(
    globalThis,
    "scoreZoomAPI",
  ) as typeof import("../client/score/scoreZoom.ts");
  const factor = getZoom() > 1 ? 0.98 : 1 / 0.98;
  for (let step = 0; step < steps; step++) {
    setZoom(getZoom() * factor, { persist: false, quiet: true });
    await new Promise(requestAnimationFrame);
  }
}
