import { copyFile, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "../tests/stage.ts";
import { wavFile } from "../tools/wavFile.mjs";
import type { Measures } from "./measure.ts";

/** Rounds after which all is there that is made once, such as the elements in which films take turns. */
const SETTLED = 8;
const ROUNDS = 12;
const MOST_LEFT = 1;
/** Until all that a round has begun is over. */
const QUIET_MS = 1500;

const CUES = [
  "audio(src:tone, amp:0.02)",
  "synth(freq:200, amp:0.02, dur:0.3)",
  "text(pick:now, dur:0.3)",
  "video(file:film.webm, location:scroll, hold:0.3)",
  "o2p(path:way, dur:1)",
  "rotate(dur:1, trig:playhead)",
  "metro(bpm:240, audio:1, hold:0.5)",
  "draw(trig:playhead)",
  "ext(fn:round.seen, on:play)",
  "ext(fn:round.pressed, on:click)",
  "page(Pseq(calm:0.2, 1), after:nav(scroll@B))",
];

/** What each round leaves in a page that plays a loop for days. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writeLoop(stage.projectsDir);
    const page = await stage.enter("?project=loop");
    await page.waitForFunction("_projectLoaded");
    await page.click("#toggle-button");
    await playRounds(stage, SETTLED);
    const before = await weighAtRest(page);
    await playRounds(stage, ROUNDS);
    const after = await weighAtRest(page);
    const left = Object.entries(after).map(([what, count]) => ({
      what,
      each: (count - before[what]!) / ROUNDS,
    }));
    return [
      {
        what: `what each of ${ROUNDS} rounds of a loop leaves in its page`,
        seen: left.map(({ what, each }) => `${each.toFixed(1)} ${what}`).join(", "),
        limit: `${MOST_LEFT} of each`,
        holds: left.every(({ each }) => each < MOST_LEFT),
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** A minute of music of which the first seconds are repeated, at double speed. */
async function writeLoop(projectsDir: string): Promise<void> {
  const cues = CUES.map((cue, index) => {
    const place = `x="${200 + index * 20}" y="${index * 50}" width="50" height="40"`;
    return `<rect ${place} data-velmora="${cue}"/>`;
  });
  const score = drawing(
    6000,
    600,
    `<rect x="20" width="5" height="5" data-velmora="speed(2)"/>
     <rect id="rehearsal_A" x="100" width="5" height="5"/>
     <path id="way" d="M500 500h100v100" fill="none" stroke="black"/>
     ${cues.join("")}
     <rect id="rehearsal_B" x="440" width="5" height="5"/>
     <rect x="500" width="5" height="5" data-velmora="osc(addr:round)"/>
     <rect x="520" width="5" height="5" data-velmora="nav(jump@A)"/>`,
  );
  const page = drawing(
    100,
    100,
    `<path id="river" d="M10 90h80" stroke="black"/>
     <rect width="50" height="50" data-velmora="rotate(dur:1)"/>
     <circle r="5" data-velmora="o2p(path:river, trig:touch, uid:vol)"/>`,
  );
  const drawings = { "score.svg": score, "pages/calm.svg": page };
  await writeProject(projectsDir, "loop", drawings, { duration_minutes: 1 });
  for (const folder of ["audio", "video"]) await mkdir(join(projectsDir, "loop", folder));
  const tone = Float32Array.from({ length: 24_000 }, (_, index) => Math.sin(index / 20));
  await writeFile(join(projectsDir, "loop/audio/tone.wav"), wavFile(tone, 48_000));
  await copyFile("client/cues/video/twoSeconds.webm", join(projectsDir, "loop/video/film.webm"));
}

async function playRounds({ heard }: Stage, count: number): Promise<void> {
  const end = heard.length + count;
  const patience = performance.now() + 10_000 + count * 5000;
  while (heard.length < end) {
    if (performance.now() > patience) throw new Error("The loop stands still");
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
}

/** By kind. */
type Weight = Readonly<Record<string, number>>;

/** A round has just ended, and the next one has yet to meet its first cue. */
async function weighAtRest(page: Page): Promise<Weight> {
  await page.evaluate("pausePlayback()");
  await page.waitForTimeout(QUIET_MS);
  const weight = await weigh(page);
  await page.evaluate("startPlayback()");
  return weight;
}

/** Counted, since the bytes of a page grow for a while with its code. Whatever stays in memory keeps functions with it. */
async function weigh(page: Page): Promise<Weight> {
  const inspector = await page.context().newCDPSession(page);
  const chunks: string[] = [];
  inspector.on("HeapProfiler.addHeapSnapshotChunk", ({ chunk }) => void chunks.push(chunk));
  await inspector.send("Performance.enable");
  // What sounded is free only once what played it has gone.
  for (let time = 0; time < 3; time++) await inspector.send("HeapProfiler.collectGarbage");
  const { metrics } = await inspector.send("Performance.getMetrics");
  await inspector.send("HeapProfiler.takeHeapSnapshot");
  await inspector.detach();
  const count = (metric: string) => metrics.find(({ name }) => name === metric)!.value;
  return {
    functions: countFunctions(chunks.join("")),
    elements: count("Nodes"),
    listeners: count("JSEventListeners"),
    "audio nodes": count("AudioHandlers"),
  };
}

interface HeapSnapshot {
  readonly snapshot: {
    readonly meta: { readonly node_fields: string[]; readonly node_types: [string[], ...unknown[]] };
  };
  /** One after the other, each with all its fields, the type first. */
  readonly nodes: number[];
}

function countFunctions(text: string): number {
  const { snapshot, nodes }: HeapSnapshot = JSON.parse(text);
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const closure = types[0].indexOf("closure");
  return nodes.filter((value, index) => index % fields.length === 0 && value === closure).length;
}
