import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pass } from "node:timers/promises";
import { type Browser, chromium } from "playwright-core";
import { startServer } from "../server/startServer.ts";
import { findChromium } from "../tools/chromium.mjs";
import type { Measures } from "./measure.ts";
import { openPlainWindow } from "./opening.window.ts";

const CUES = 1300;
const ELEMENTS = 5000;
/** Drawing programs write one for each look. */
const CLASSES = 60;
/** How many times the browser's own work of parsing and laying out the drawing. */
const LIMIT = 4;
const RUNS = 3;

/** Opening a large score, from the address to a page that is ready to play. */
export const measures: Measures = async () => {
  const projectsDir = await mkdtemp(join(tmpdir(), "velmora-bench-"));
  const drawing = drawScore();
  await mkdir(join(projectsDir, "large"));
  await writeFile(join(projectsDir, "large/score.svg"), drawing);
  await writeFile(join(projectsDir, "large/preferences.json"), "{}");
  const server = await startServer({ port: 0, projectsDir });
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const address = `http://localhost:${server.port}/`;
    let alone = Number.POSITIVE_INFINITY;
    let opening = Number.POSITIVE_INFINITY;
    let stages: Stages = [];
    for (let run = 0; run < RUNS; run++) {
      alone = Math.min(alone, await timeDrawing(browser, drawing));
      const opened = await timeOpening(browser, `${address}?project=large`);
      if (opened.total < opening) ({ total: opening, stages } = opened);
    }
    const shares = stages.map(([stage, ms]) => `${stage} ${Math.round((ms / opening) * 100)} %`).join(", ");
    return [
      {
        what: `opening a score with ${CUES} cues`,
        seen: `${opening.toFixed(0)} ms, ${(opening / alone).toFixed(1)} times the drawing alone (${shares})`,
        limit: `${LIMIT} times`,
        holds: opening <= alone * LIMIT,
      },
    ];
  } finally {
    await browser.close();
    await server.close();
    await rm(projectsDir, { recursive: true });
  }
};

type Stages = (readonly [stage: string, ms: number])[];

async function timeOpening(browser: Browser, address: string): Promise<{ total: number; stages: Stages }> {
  const window = await openPlainWindow(browser);
  await window.prepare(() => {
    const seen: [string, number][] = [];
    new MutationObserver(() => {
      const stage = document.querySelector(".velmora-loader-messages .active")?.textContent ?? "";
      if (stage && seen.at(-1)?.[0] !== stage) seen.push([stage, performance.now()]);
    }).observe(document, { subtree: true, childList: true, characterData: true });
    addEventListener("velmora:project-loaded", () => {
      Reflect.set(globalThis, "seenStages", [...seen, ["", performance.now()]]);
    });
  });
  await window.goTo(address);
  let seen: [string, number][] | null = null;
  while (!seen) {
    await pass(100);
    seen = await window.read("globalThis.seenStages");
  }
  await window.close();
  const total = seen.at(-1)![1];
  const stages = [["page", 0] as const, ...seen].slice(0, -1).map(([stage, at], index) => {
    const name = stage.replace(/^[^a-z]+/i, "").replace(/[…. ]+$/, "");
    return [name, seen[index]![1] - at] as const;
  });
  return { total, stages: stages.filter(([, ms]) => ms > total / 50) };
}

/** The browser alone, parsing and laying out the same drawing. */
async function timeDrawing(browser: Browser, drawing: string): Promise<number> {
  const page = await browser.newPage();
  const ms = await page.evaluate(async (text) => {
    const start = performance.now();
    const parsed = new DOMParser().parseFromString(text, "image/svg+xml");
    document.body.append(document.importNode(parsed.documentElement, true));
    document.body.getBoundingClientRect();
    await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  }, drawing);
  await page.close();
  return ms;
}

function drawScore(): string {
  const shapes = Array.from({ length: ELEMENTS }, (_, index) => {
    const [x, y] = [index * 8, 100 + ((index * 37) % 600)];
    const cue =
      index % Math.floor(ELEMENTS / CUES) === 0 ? ` data-velmora="osc(addr:n${index % 40}, pitch:y)"` : "";
    return `<g id="g${index}" transform="translate(${x} ${y})"><path class="st${index % CLASSES}" d="M0 0q6 8 12 0t12 0"/><circle${cue} r="6"/></g>`;
  });
  const looks = Array.from({ length: CLASSES }, (_, index) => {
    const paint = index % 10 === 0 ? "url(#SVGID_1_)" : `hsl(${index * 6} 80% 40%)`;
    return `.st${index}{fill:${paint};stroke-width:${index % 4};}`;
  });
  const head = `<style>${looks.join("")}</style><linearGradient id="SVGID_1_"><stop stop-color="red"/></linearGradient>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${ELEMENTS * 8} 800">${head}${shapes.join("")}</svg>`;
}
