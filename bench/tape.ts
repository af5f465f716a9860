import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { type Listener, listenTo, writeNumbered } from "../tests/numberedTape.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "../tests/stage.ts";
import type { Measure, Measures } from "./measure.ts";
import { watchMemory } from "./room/tabMemory.ts";

/** A tablet, beside the machine that this runs on. */
const SLOWNESS = 4;
/** Whoever else uses the machine slows most of them. */
const OPENINGS = 9;
const STARTS = 5;
const MINUTES = 60;
const LENGTH = 36_000;
/** Units of the score in a second. */
const SECOND = LENGTH / ((MINUTES + 2) * 60);
const BEGINNING = 30;
const LIMITS = { openingMs: 1000, startMs: 5, apartMs: 3, memoryMb: 200 };
/** What a jump has cut short has faded by then. */
const SILENCE_MS = 600;
/** Within this time, a page has caught up with the room. */
const SETTLING_MS = 30_000;
const TOGETHER_MINUTES = 10;

/** A piece for an hour of tape: what that adds to its score, and how exactly it is heard. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    await writePieces(stage.projectsDir);
    let [alone, opening] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    for (let run = 0; run < OPENINGS; run++) {
      alone = Math.min(alone, await timeOpening(stage, "bare"));
      opening = Math.min(opening, await timeOpening(stage, "taped"));
    }
    const later = opening - alone;
    const bare = await play(stage, "bare");
    const taped = await play(stage, "taped");
    const more = taped.memoryMb - bare.memoryMb;
    return [
      {
        what: `a score with a tape of ${MINUTES} minutes, from its address until all sounds are ready`,
        seen: `${Math.round(opening)} ms, ${Math.round(later)} ms more than without it`,
        limit: `${LIMITS.openingMs} ms more`,
        holds: later <= LIMITS.openingMs,
      },
      ...taped.exactness,
      {
        what: "memory of a tab that plays it",
        seen: `${taped.memoryMb} MB, ${more} MB more than without it`,
        limit: `${LIMITS.memoryMb} MB more`,
        holds: more <= LIMITS.memoryMb,
      },
      await playTogether(stage),
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** One with a short sound alone, and one with the tape beside it. */
async function writePieces(projectsDir: string): Promise<void> {
  const place = `x="${BEGINNING * SECOND}" width="${MINUTES * 60 * SECOND}" height="90"`;
  const short = `<rect ${place} data-velmora="audio(src:short, outputBus:synth)"/>`;
  const tape = `<rect ${place} y="100" data-velmora="audio(src:tape)"/>`;
  for (const [name, cues] of [
    ["bare", short],
    ["taped", short + tape],
  ] as const) {
    const score = drawing(LENGTH, 200, cues);
    await writeProject(projectsDir, name, { "score.svg": score }, { duration_minutes: MINUTES + 2 });
    await mkdir(join(projectsDir, name, "audio"));
    await writeNumbered(join(projectsDir, name, "audio/short.wav"), 20);
  }
  await writeNumbered(join(projectsDir, "taped/audio/tape.wav"), MINUTES * 60);
}

interface Played {
  readonly memoryMb: number;
  readonly exactness: readonly Measure[];
}

async function timeOpening(stage: Stage, project: string): Promise<number> {
  const page = await enterSlowly(stage);
  const before = performance.now();
  await open(page, stage, project);
  const ms = performance.now() - before;
  await page.context().close();
  return ms;
}

async function enterSlowly(stage: Stage): Promise<Page> {
  const page = await stage.enter("");
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setCPUThrottlingRate", { rate: SLOWNESS });
  return page;
}

async function play(stage: Stage, project: string): Promise<Played> {
  const page = await enterSlowly(stage);
  const memory = await watchMemory(page);
  await open(page, stage, project);
  await page.mouse.click(5, 5);
  const [tape, short] = [await listenTo(page, "Dry", "tape"), await listenTo(page, "Synth", "short")];
  await page.evaluate("startPlayback()");
  const exactness = project === "taped" ? [await compareStarts(page, tape, short)] : [];
  await jumpInto(page, BEGINNING + 8, tape, short);
  if (project === "taped") exactness.push(await comparePlaces(tape, short));
  await jump(page, (MINUTES / 2) * 60);
  await page.waitForTimeout(10_000);
  const memoryMb = memory.stop();
  await page.context().close();
  return { memoryMb, exactness };
}

async function open(page: Page, stage: Stage, project: string): Promise<void> {
  await page.goto(`${stage.address}?project=${project}`);
  await page.waitForFunction("_projectLoaded && cues.length > 0", null, { timeout: 300_000 });
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached", timeout: 300_000 });
}

async function jump(page: Page, seconds: number): Promise<void> {
  const share = seconds / 60 / (MINUTES + 2);
  await page.locator("#seek-bar").fill((Math.floor(share * 1000) / 10).toFixed(1));
}

/** Jumps from silence. */
async function jumpInto(page: Page, seconds: number, ...listeners: readonly Listener[]): Promise<void> {
  await jump(page, 0);
  await page.waitForTimeout(SILENCE_MS);
  for (const listener of listeners) await listener.reset();
  await jump(page, seconds);
}

/** A short sound has all its samples in memory. The audio clock goes in steps: the calmest of several tells. */
async function compareStarts(page: Page, tape: Listener, short: Listener): Promise<Measure> {
  let [begun, beside] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let run = 0; run < STARTS; run++) {
    await jumpInto(page, BEGINNING - 4, tape, short);
    begun = Math.min(begun, (await tape.onset()).wait);
    beside = Math.min(beside, (await short.onset()).wait);
  }
  return {
    what: "from the frame that meets the tape to its first sample",
    seen: `${begun.toFixed(1)} ms, where a short sound takes ${beside.toFixed(1)} ms`,
    limit: `${LIMITS.startMs} ms more`,
    holds: begun - beside <= LIMITS.startMs,
  };
}

async function comparePlaces(tape: Listener, short: Listener): Promise<Measure> {
  const [begun, beside] = [await tape.onset(), await short.onset()];
  const apart = Math.abs(begun.at - beside.at - (begun.place - beside.place) * 1000);
  return {
    what: "after a jump into its middle, the tape and a short sound that began with it",
    seen: `${apart.toFixed(1)} ms apart`,
    limit: `${LIMITS.startMs} ms`,
    holds: apart <= LIMITS.startMs,
  };
}

async function playTogether(stage: Stage): Promise<Measure> {
  const pages = [await stage.enter(""), await stage.enter("")];
  for (const page of pages) {
    await open(page, stage, "taped");
    await page.mouse.click(5, 5);
  }
  const listeners = await Promise.all(pages.map((page) => listenTo(page, "Dry", "tape")));
  await jump(pages[0]!, BEGINNING - 4);
  await pages[0]!.evaluate("startPlayback()");
  await Promise.all(listeners.map((listener) => listener.onset()));
  await pages[0]!.waitForTimeout(SETTLING_MS);
  for (const listener of listeners) await listener.reset();
  await pages[0]!.waitForTimeout(TOGETHER_MINUTES * 60_000 - SETTLING_MS);
  const [one, other] = await Promise.all(listeners.map((listener) => listener.now()));
  const apart = Math.abs(one!.at - other!.at - (one!.place - other!.place) * 1000);
  const breaks = await Promise.all(listeners.map((listener) => listener.breaks()));
  return {
    what: `two pages' tapes after ${TOGETHER_MINUTES} minutes`,
    seen: `${apart.toFixed(1)} ms apart, with ${breaks.join(" and ")} samples left out or said twice`,
    limit: `${LIMITS.apartMs} ms`,
    holds: apart <= LIMITS.apartMs,
  };
}
