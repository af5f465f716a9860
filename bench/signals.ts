import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import { chromium } from "playwright-core";
import { findChromium } from "../tools/chromium.mjs";
import type { Measures } from "./measure.ts";

type StageScript = typeof import("./signals.page.ts");

/** How many times the work of keeping the same values in a plain map. */
const WORK_LIMIT = 20;
/** A number that travels takes 12 bytes itself. */
const GARBAGE_LIMIT = 40;

/** The signal bus with 100 moving things on stage, in a real page. */
export const measures: Measures = async () => {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    // Large enough that nothing is collected while we count what was left behind.
    args: ["--js-flags=--min-semi-space-size=64 --max-semi-space-size=64"],
  });
  try {
    const page = await browser.newPage();
    await page.addScriptTag({ content: await bundlePage() });
    const run = (name: "publishAll" | "keepAll") =>
      page.evaluate((task) => (globalThis as unknown as { stage: StageScript }).stage[task](), name);
    let published = Number.POSITIVE_INFINITY;
    let kept = Number.POSITIVE_INFINITY;
    // Taken in turns, so that a busy machine slows both, and the best of each counts.
    for (let pass = 0; pass < 10; pass++) {
      published = Math.min(published, await run("publishAll"));
      kept = Math.min(kept, await run("keepAll"));
    }

    const session = await page.context().newCDPSession(page);
    const usedBytes = async () => {
      const { usedSize } = await session.send("Runtime.getHeapUsage");
      return usedSize;
    };
    await session.send("HeapProfiler.collectGarbage");
    const before = await usedBytes();
    await run("publishAll");
    const left = (await usedBytes()) - before;
    const values = await page.evaluate(() => (globalThis as unknown as { stage: StageScript }).stage.VALUES);
    const heard = await page.evaluate(() =>
      (globalThis as unknown as { stage: StageScript }).stage.heardAnything(),
    );
    const bytes = left / values;
    const ratio = published / kept;
    return [
      {
        what: "publishing 18,000 values a second",
        seen: `${(published / 10).toFixed(1)} ms of each second, ${ratio.toFixed(1)} times a plain map`,
        limit: `${WORK_LIMIT} times`,
        holds: heard && ratio <= WORK_LIMIT,
      },
      {
        what: "garbage of one published value",
        seen: `${bytes.toFixed(0)} bytes`,
        limit: `${GARBAGE_LIMIT} bytes`,
        holds: bytes <= GARBAGE_LIMIT,
      },
    ];
  } finally {
    await browser.close();
  }
};

async function bundlePage(): Promise<string> {
  const { outputFiles } = await build({
    absWorkingDir: fileURLToPath(new URL("../..", import.meta.url)),
    entryPoints: ["bench/signals.page.ts"],
    bundle: true,
    format: "iife",
    globalName: "stage",
    write: false,
    logLevel: "warning",
  });
  return outputFiles[0]!.text;
}
