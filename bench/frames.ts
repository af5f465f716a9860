import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { closeBrowser, openStage } from "../tests/stage.ts";
import { type Measure, type Measures, percentile } from "./measure.ts";

const ELEMENTS = 5000;
const CUES = 500;
const STRETCHES = 3;
const STRETCH_SECONDS = 4;
const HALF_LIMIT_MS = 4;
const SLOWEST_LIMIT_MS = 10;
const BOX_LIMIT = 40;

const KINDS = [
  "osc(addr:note, pitch:y)",
  "text(value:'slowly')",
  null,
  "synth(freq:440, uid:s#)",
  "audio(src:'hit.wav', uid:a#, extent:80)",
];

/** In place of the null above, half of them at work all the time, seen or not. */
const ANIMATIONS = [
  "rotate(dur:2, observer:0)",
  "rotate(dur:2, trig:playhead)",
  "scale([1, 2, 3], dur:2, observer:0)",
  "scale(trig:playhead)",
  "trans(to:scatter(9), mode:loop, observer:0)",
  "color(hue, trig:playhead)",
];

/** A dense score in a real page, which plays through it at one cue every eighth of a second. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const found: Measure[] = [];
    for (const axis of ["horizontal", "vertical"] as const) {
      await writeScore(join(stage.projectsDir, axis), axis);
      const page = await stage.enter(`?project=${axis}`);
      await page.waitForFunction("_projectLoaded && cues.length > 0");
      if (axis === "horizontal") found.push(await measureScan(page));
      found.push(...(await measureFrames(page, axis)));
      await page.close();
    }
    return found;
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

export async function writeScore(
  folder: string,
  axis: "horizontal" | "vertical",
  { hasCues = true, more = "" } = {},
): Promise<void> {
  const length = 40_000;
  const step = length / ELEMENTS;
  const shapes = Array.from({ length: ELEMENTS }, (_, index) => {
    const [along, across] = [Math.round(index * step), 100 + ((index * 37) % 800)];
    const [x, y] = axis === "vertical" ? [across, along] : [along, across];
    const number = index / (ELEMENTS / CUES);
    const kind =
      KINDS[number % KINDS.length] ?? ANIMATIONS[((number - 2) / KINDS.length) % ANIMATIONS.length];
    const cue = kind && hasCues ? ` data-velmora="${kind.replace("#", String(index))}"` : "";
    return `<rect x="${x}" y="${y}" width="12" height="9"${cue}/>`;
  });
  const size = axis === "vertical" ? `1000 ${length}` : `${length} 1000`;
  await mkdir(folder, { recursive: true });
  await writeFile(
    join(folder, "score.svg"),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size}">${shapes.join("\n")}${more}</svg>`,
  );
  await writeFile(join(folder, "preferences.json"), JSON.stringify({ duration_minutes: 1 }));
}

/** How often a scan has the browser lay the drawing out before it is done. */
async function measureScan(page: Page): Promise<Measure> {
  const trace = await traceWhile(page, ["devtools.timeline", "blink.user_timing"], () =>
    page.evaluate(async (engine) => {
      const { assignCues } = await import(engine);
      const svg = document.querySelector<SVGSVGElement>("#score")!;
      svg.style.height = "99vh";
      performance.mark("scan begins");
      const sounds = assignCues(svg, []);
      performance.mark("scan ends");
      await sounds;
    }, "/client/cueDispatcher.js"),
  );
  const [begins = Number.NaN, ends = Number.NaN] = ["scan begins", "scan ends"].map(
    (mark) => trace.find(({ name }) => name === mark)?.ts,
  );
  const passes = trace.filter(({ name, ts }) => name === "Layout" && ts > begins && ts < ends).length;
  return {
    what: `layouts in a scan of ${CUES} cues`,
    seen: String(passes),
    limit: "1",
    holds: passes === 1,
  };
}

async function measureFrames(page: Page, axis: string): Promise<Measure[]> {
  await page.evaluate(countBoxes);
  await page.evaluate("startPlayback()");
  const { frames, ...times } = await timeFrames(page);
  const [most, fired] = (await page.evaluate("[mostBoxes, triggeredCues.size]")) as [number, number];
  return [
    {
      what: `a frame of a ${axis} score with ${ELEMENTS} elements, ${CUES} cues and 50 running animations`,
      ...times,
    },
    {
      what: "boxes read in such a frame",
      seen: `${most} at most, in ${frames} frames that met ${fired} cues`,
      limit: String(BOX_LIMIT),
      holds: fired > 0 && most <= BOX_LIMIT,
    },
  ];
}

/** How long the page's own thread works for a frame, over a few stretches of time. */
export async function timeFrames(page: Page): Promise<Omit<Measure, "what"> & { readonly frames: number }> {
  const stretches: number[][] = [];
  for (let stretch = 0; stretch < STRETCHES; stretch++) stretches.push(await timeStretch(page));
  // Whoever else uses the machine slows some stretches: the calmest tells what the page needs.
  const [half, slowest] = [0.5, 0.99].map((share) =>
    Math.min(...stretches.map((times) => percentile(times, share))),
  ) as [number, number];
  return {
    frames: stretches.flat().length,
    seen: `half under ${half.toFixed(1)} ms, 99 of 100 under ${slowest.toFixed(1)} ms`,
    limit: `${HALF_LIMIT_MS} and ${SLOWEST_LIMIT_MS} ms`,
    holds: half < HALF_LIMIT_MS && slowest < SLOWEST_LIMIT_MS,
  };
}

/** Milliseconds for each frame. */
async function timeStretch(page: Page): Promise<number[]> {
  const wait = () => page.waitForTimeout(STRETCH_SECONDS * 1000);
  const trace = await traceWhile(page, ["devtools.timeline"], wait);
  return trace.flatMap(({ name, tdur }) => (name === "FireAnimationFrame" && tdur ? [tdur / 1000] : []));
}

/** Runs in the page: counts what each frame reads of the layout, and has it lay out what it has changed. */
function countBoxes(): void {
  const counts = { frame: 0, most: 0 };
  Object.defineProperty(globalThis, "mostBoxes", { get: () => counts.most });
  for (const [owner, names] of [
    [Element.prototype, ["getBoundingClientRect"]],
    [SVGGraphicsElement.prototype, ["getBBox", "getScreenCTM", "getCTM"]],
  ] as const) {
    for (const name of names) {
      const read = Reflect.get(owner, name) as () => unknown;
      Reflect.set(owner, name, function (this: unknown) {
        counts.frame += 1;
        return read.call(this);
      });
    }
  }
  const ask = requestAnimationFrame;
  globalThis.requestAnimationFrame = (work) =>
    ask((now) => {
      counts.frame = 0;
      work(now);
      counts.most = Math.max(counts.most, counts.frame);
      document.body.getClientRects();
    });
}

/** Answers how long the page's own thread has been at work, in ms, and not what others have had of the processor. */
export async function watchWork(page: Page): Promise<() => Promise<number>> {
  const browser = await page.context().newCDPSession(page);
  await browser.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await browser.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
}

interface TraceEvent {
  readonly name: string;
  /** Microseconds. */
  readonly ts: number;
  readonly tdur?: number;
}

export async function traceWhile(
  page: Page,
  categories: string[],
  work: () => Promise<void>,
): Promise<TraceEvent[]> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories });
  await work();
  return JSON.parse((await browser.stopTracing()).toString()).traceEvents;
}
