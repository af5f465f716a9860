import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { closeBrowser, drawing, openStage, writeProject } from "../tests/stage.ts";
import { wavFile } from "../tools/wavFile.mjs";
import { timeFrames } from "./frames.ts";
import type { Measures } from "./measure.ts";

/** Half of them play a file, with a line on its waveform; the others are synths, each with its oscilloscope. */
const VOICES = 20;
const COLUMNS = 4;

/** What it takes to show everything that sounds, while the playhead crosses all of it. */
export const measures: Measures = async () => {
  const stage = await openStage();
  try {
    const cues = Array.from({ length: VOICES }, (_, index) => {
      const place = `x="${20 + (index % COLUMNS) * 220}" y="${20 + Math.floor(index / COLUMNS) * 250}"`;
      const cue =
        index % 2 === 0
          ? `audio(src:tone, uid:file${index}, loop:0, amp:0.02)`
          : `synth(freq:${200 + index * 10}, uid:synth${index}, amp:0.02, dur:600)`;
      return `<rect ${place} width="200" height="220" fill="none" data-velmora="${cue}"/>`;
    });
    const score = drawing(2000, 1280, cues.join(""));
    await writeProject(stage.projectsDir, "voices", { "score.svg": score }, { duration_minutes: 60 });
    await mkdir(join(stage.projectsDir, "voices/audio"));
    const tone = Float32Array.from({ length: 96_000 }, (_, index) => Math.sin(index / 20));
    await writeFile(join(stage.projectsDir, "voices/audio/tone.wav"), wavFile(tone, 48_000));

    const page = await stage.enter("?project=voices", { width: 1400, height: 900 });
    await page.waitForFunction(`_projectLoaded && cues.length === ${VOICES}`);
    await page.locator("#velmora-loader").waitFor({ state: "hidden" });
    for (const field of await page.locator("#score [data-velmora]").all()) {
      const { x, y, width, height } = (await field.boundingBox())!;
      await page.mouse.click(x + width / 2, y + height / 2);
    }
    await page.waitForFunction(`activeAudioCues.size + activeSynthVoices.size === ${VOICES}`);
    await page.evaluate("startPlayback()");
    const before = await page.evaluate(pictures);
    const { frames: _, ...times } = await timeFrames(page);
    const after = await page.evaluate(pictures);
    const moved = after.filter((picture, index) => picture !== before[index]).length;
    return [
      {
        what: `a frame with ${moved} sounding voices, their cursors and oscilloscopes`,
        ...times,
        holds: times.holds && moved === VOICES,
      },
    ];
  } finally {
    await stage.close();
    await closeBrowser();
  }
};

/** Runs in the page: what is drawn of each voice now. */
function pictures(): string[] {
  const shown = document.querySelectorAll(".velmora-waveform line, .velmora-scope polyline");
  return Array.from(shown, (one) => one.getAttribute("x1") ?? one.getAttribute("points") ?? "");
}
