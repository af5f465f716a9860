import { once } from "node:events";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { WebSocket } from "ws";
import { closeBrowser, openStage, type Stage } from "../tests/stage.ts";
import { writeScore } from "./frames.ts";
import { type Measure, type Measures, percentile } from "./measure.ts";

const MOVES = 120;
const ROUNDS = 5;
/** More than the browser takes by itself to move the same drawing. */
const LAG_LIMIT_MS = 4;
const PINCH_LIMIT_MS = 8;
const LISTENERS = 30;
const SCRUB_SECONDS = 3;
const A_SECOND = 10;

/** A mouse drags a dense score, and a room listens. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeScore(join(stage.projectsDir, "dense"), "horizontal");
    const page = await stage.enter("?project=dense");
    await page.waitForFunction("_projectLoaded && cues.length > 0");
    return [await measureLag(page), await measurePinch(page), await countMessages(stage, page)];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

async function measureLag(page: Page): Promise<Measure> {
  await page.evaluate(watchMoves);
  const bare: number[] = [];
  const ours: number[] = [];
  // In turns, so that whatever else the machine does meets both. The calmest round of each tells.
  for (let round = 0; round < ROUNDS; round++) {
    // A locked page leaves the mouse to the few lines below; its frames rest in both cases.
    await page.evaluate("isSeeking = transportControlsDisabled = true");
    bare.push(await timeMoves(page));
    await page.evaluate("isSeeking = transportControlsDisabled = false");
    ours.push(await timeMoves(page));
    await page.waitForFunction("!isSeeking");
  }
  const [alone, lag] = [Math.min(...bare), Math.min(...ours)];
  return {
    what: "from a pointer's move to the moved score on the screen",
    seen: `${lag.toFixed(1)} ms (${alone.toFixed(1)} ms for the browser alone)`,
    limit: `${LAG_LIMIT_MS} ms more`,
    holds: lag <= alone + LAG_LIMIT_MS,
  };
}

/** Half of the moves were on the screen within this time, in ms. */
export async function timeMoves(page: Page): Promise<number> {
  await page.mouse.move(1100, 350);
  await page.mouse.down();
  await page.evaluate("seenMoves.length = 0");
  await page.mouse.move(100, 350, { steps: MOVES });
  await page.mouse.up();
  return percentile((await page.evaluate("seenMoves")) as number[], 0.5);
}

/** Runs in the page: times each move until its frame is drawn, and moves the drawing of a locked page itself. */
export function watchMoves(): void {
  const seen: number[] = [];
  Reflect.set(globalThis, "seenMoves", seen);
  const stage = document.getElementById("scrollStage")!;
  let start = new DOMMatrix();
  const isLocked = () => Reflect.get(globalThis, "transportControlsDisabled") === true;
  addEventListener("pointerdown", ({ clientX, pointerId }) => {
    if (!isLocked()) return;
    stage.setPointerCapture(pointerId);
    start = new DOMMatrix(stage.style.transform).translate(-clientX, 0);
  });
  addEventListener("pointermove", ({ clientX, timeStamp }) => {
    if (isLocked()) stage.style.transform = `translate3d(${start.e + clientX}px, ${start.f}px, 0)`;
    requestAnimationFrame(() => {
      const drawn = new MessageChannel();
      drawn.port1.onmessage = () => seen.push(performance.now() - timeStamp);
      drawn.port2.postMessage(0);
    });
  });
}

/** How long a step of a pinch keeps the page from following the fingers. */
async function measurePinch(page: Page): Promise<Measure> {
  const steps = await page.evaluate(async () => {
    const { setZoom } = Reflect.get(
      globalThis,
      "scoreZoomAPI",
    ) as typeof import("../client/score/scoreZoom.ts");
    const times: number[] = [];
    for (let zoom = 1; zoom < 2; zoom += 0.02) {
      const start = performance.now();
      setZoom(zoom, { persist: false, quiet: true });
      document.body.getBoundingClientRect();
      times.push(performance.now() - start);
      await new Promise(requestAnimationFrame);
    }
    setZoom(1, { persist: false, quiet: true });
    return times;
  });
  const half = percentile(steps, 0.5);
  return {
    what: "a step of a pinch on the same score",
    seen: `${half.toFixed(1)} ms`,
    limit: `${PINCH_LIMIT_MS} ms`,
    holds: half < PINCH_LIMIT_MS,
  };
}

/** What each of many listening pages is told while a performer drags the score to and fro. */
async function countMessages(stage: Stage, hand: Page): Promise<Measure> {
  const jumps = Array.from({ length: LISTENERS }, () => 0);
  const listeners = jumps.map((_, index) => {
    const listener = new WebSocket(stage.address.replace("http", "ws"));
    listener.on("message", (data) => {
      if (String(data).includes('"type":"jump"')) jumps[index]! += 1;
    });
    return listener;
  });
  await Promise.all(listeners.map((listener) => once(listener, "open")));
  await hand.mouse.move(600, 350);
  await hand.mouse.down();
  const begin = performance.now();
  while (performance.now() - begin < SCRUB_SECONDS * 1000) {
    await hand.mouse.move(300, 350, { steps: 20 });
    await hand.mouse.move(600, 350, { steps: 20 });
  }
  await hand.mouse.up();
  await hand.waitForFunction("!isSeeking");
  const seconds = (performance.now() - begin) / 1000;
  for (const listener of listeners) listener.terminate();
  // The last word comes with the release, whatever was said just before.
  const [least, most] = [Math.min(...jumps) / seconds, (Math.max(...jumps) - 1) / seconds];
  return {
    what: `messages of a scrub to each of ${LISTENERS} listening pages`,
    seen: `${most.toFixed(1)} a second`,
    limit: String(A_SECOND),
    holds: least > 1 && most <= A_SECOND,
  };
}
