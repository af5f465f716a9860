import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { closeBrowser, drawing, openStage, writeProject } from "../tests/stage.ts";
import { wavFile } from "../tools/wavFile.mjs";
import type { Measures } from "./measure.ts";

const SOUNDS = 24;
/** Between two sounds, so that each begins in silence. */
const STEP_SECONDS = 0.25;
const LIMIT_MS = 5;

/** What the page writes down, in seconds of its audio clock. */
interface Log {
  /** The beginning of each frame that started a sound. */
  readonly frames: number[];
  /** The first sample of each sound, where all sounds come together. */
  readonly onsets: number[];
}

/** How long after the frame that meets it a primed sound begins, and how long a source that the same page starts bare. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const cues = Array.from({ length: SOUNDS }, (_, index) => {
      const place = `x="${(index + 2) * 50}" width="20" height="20"`;
      return `<rect ${place} data-velmora="audio(src:blip, uid:blip${index}, waveform:none, overlay:off)"/>`;
    });
    const length = (SOUNDS + 4) * 50;
    const minutes = ((SOUNDS + 4) * STEP_SECONDS) / 60;
    await writeProject(
      stage.projectsDir,
      "blips",
      { "score.svg": drawing(length, 100, cues.join("")) },
      { duration_minutes: minutes },
    );
    await mkdir(join(stage.projectsDir, "blips/audio"));
    await writeFile(
      join(stage.projectsDir, "blips/audio/blip.wav"),
      wavFile(new Float32Array(480).fill(0.5), 48_000),
    );

    const page = await stage.enter("?project=blips");
    await page.waitForFunction("_projectLoaded && cues.length > 0");
    await page.mouse.click(5, 5);
    await page.evaluate(listen);
    await page.evaluate("startPlayback()");
    const met = await latencies(page, SOUNDS);
    await page.evaluate(startBare, { count: SOUNDS, stepMs: STEP_SECONDS * 1000 });
    const bare = await latencies(page, SOUNDS);
    const more = met - bare;
    return [
      {
        what: "from the frame that meets a sound to its first sample",
        seen: `${met.toFixed(1)} ms, where a bare start takes ${bare.toFixed(1)} ms`,
        limit: `${LIMIT_MS} ms more`,
        holds: more <= LIMIT_MS,
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/**
 * Milliseconds on average: the audio clock goes in steps, which a single sound may just miss. The calmer half counts,
 * since others use the machine as well.
 */
async function latencies(page: Page, count: number): Promise<number> {
  await page.waitForFunction(`heardSounds.frames.length >= ${count}`);
  await page.waitForTimeout(STEP_SECONDS * 1000);
  const { frames, onsets } = (await page.evaluate("heardSounds")) as Log;
  await page.evaluate("heardSounds.frames.length = heardSounds.onsets.length = 0");
  const waits = frames
    .map((frame) => (onsets.find((onset) => onset >= frame) ?? Number.POSITIVE_INFINITY) - frame)
    .map((seconds) => seconds * 1000)
    .sort((a, b) => a - b);
  const calm = waits.slice(0, waits.length / 2);
  return calm.reduce((sum, wait) => sum + wait, 0) / calm.length;
}

/** Runs in the page: notes when frames begin that start a sound, and when sounds reach their bus. */
async function listen(): Promise<void> {
  const page = globalThis as unknown as {
    sharedAudioCtx: AudioContext;
    _velmoraDryChain: { gain: GainNode };
    heardSounds: Log;
    noteSound: () => void;
  };
  const { sharedAudioCtx: audio } = page;
  page.heardSounds = { frames: [], onsets: [] };
  let frameBegan = 0;
  const request = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (run) =>
    request((now) => {
      frameBegan = audio.currentTime;
      run(now);
    });
  page.noteSound = () => page.heardSounds.frames.push(frameBegan);
  addEventListener("velmora:audio", (event) => {
    if ((event as CustomEvent<{ state: string }>).detail.state === "play") page.noteSound();
  });
  const ear = `registerProcessor("ear", class extends AudioWorkletProcessor {
    quiet = 0;
    process([[samples = []]]) {
      const first = samples.findIndex((sample) => sample !== 0);
      if (first >= 0 && this.quiet > 20) this.port.postMessage((currentFrame + first) / sampleRate);
      this.quiet = first >= 0 ? 0 : this.quiet + 1;
      return true;
    }
  });`;
  await audio.audioWorklet.addModule(URL.createObjectURL(new Blob([ear], { type: "text/javascript" })));
  const node = new AudioWorkletNode(audio, "ear");
  node.port.onmessage = ({ data }) => page.heardSounds.onsets.push(data);
  page._velmoraDryChain.gain.connect(node);
}

/** Runs in the page: the same sound, by nothing but a source. */
function startBare({ count, stepMs }: { count: number; stepMs: number }): void {
  const page = globalThis as unknown as {
    sharedAudioCtx: AudioContext;
    _velmoraDryChain: { gain: GainNode };
    audioBufferCache: Map<string, AudioBuffer>;
    noteSound: () => void;
  };
  const start = () => {
    const source = page.sharedAudioCtx.createBufferSource();
    source.buffer = page.audioBufferCache.get("blip.wav") ?? null;
    source.connect(page._velmoraDryChain.gain);
    source.start();
    page.noteSound();
  };
  for (let index = 1; index <= count; index++) setTimeout(() => requestAnimationFrame(start), index * stepMs);
}
