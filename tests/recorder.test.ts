/*
 * Drives the sound recorder in a browser page whose microphone is a generated WAV file, and checks
 * the takes that arrive in the project folder on disk. One stage serves the whole file. record
 * brings a page to a finished take, source reads the name that was put into the note, and hear
 * measures the stored file of that name. Since the levels of the tone are known, the decibels
 * measured show what was done to the sound on the way.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { encodeWAV } from "../client/library/recorder/encodeWAV.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const RATE = 48_000;

let stage: Stage;
let folder: string;

// The sound has to be on disk before the stage is opened with its path. The text file under
// audio/takes brings that folder into being, and the first test expects its take there.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "velmora-microphone-"));
  const microphone = join(folder, "microphone.wav");
  // -6 dB at the left, -20 dB at the right.
  const sound = encodeWAV([sine(0.5, 480), sine(0.1, 960)], RATE);
  await writeFile(microphone, Buffer.from(await sound.arrayBuffer()));
  stage = await openStage({ microphone });
  const score = drawing(3000, 300, '<rect id="bar" x="10" y="10" width="2000" height="200"/>');
  await writeProject(stage.projectsDir, "hall", { "score.svg": score, "audio/takes/readme.txt": "" });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
  await rm(folder, { recursive: true });
});

/**
 * A tone that comes to its full level four times a second. A browser on a busy machine loses samples, and the edge that
 * is left there sounds up to a tenth louder than what stood around it.
 */
function sine(level: number, hertz: number): Float32Array {
  return new Float32Array(RATE * 60).map((_, index) => {
    // Of each 12,000 samples the first 500, about 10 ms, are at full level and the rest at 0.8 of
    // it. For a level of 0.5 the rest peaks at 0.4, and a tenth more is 0.44, so a damaged edge
    // stays below the true peak and the measured -6.0 dB does not waver.
    const isFull = index % (RATE / 4) < 500;
    return (isFull ? level : level * 0.8) * Math.sin((2 * Math.PI * hertz * index) / RATE);
  });
}

async function openRecorder(page: Page): Promise<void> {
  await page.click("#annotation-toggle");
  await page.mouse.dblclick(800, 300);
  await page.check("#vlm-exec-chk");
  await page.click("text=🎤 Record");
}

/** Records a second from a new note. */
async function record(page: Page, name: string, inputs: readonly number[]): Promise<void> {
  await openRecorder(page);
  await page.fill('[placeholder="recording name"]', name);
  await page.waitForSelector(".input-buttons > :nth-child(2)");
  // Inputs count from 1, and a click adds to what is chosen already: [2] leads to a file with two
  // channels, an empty list to one with a single channel.
  for (const input of inputs) await page.click(`.input-buttons > :nth-child(${input})`);
  await page.click(".record-button");
  await page.waitForSelector('.recorder[data-phase="recording"]');
  await vi.waitFor(async () => expect(await page.innerText(".recorder-time")).toBe("0:01"), 5000);
  // Who presses as the take ends by itself does not want another one.
  await page.locator(".record-button").evaluate(async (button: HTMLElement) => {
    // Both clicks are made inside the page, so the second follows the preview at once, with no
    // round trip to the test in between. It must not start a new take over the one just finished.
    button.click();
    while (!document.querySelector(".take-preview:not([hidden])")) {
      await new Promise((resolve) => setTimeout(resolve));
    }
    button.click();
  });
  expect(await page.isVisible(".take-preview")).toBe(true);
}

const enter = (options = {}): Promise<Page> => stage.enter("hall", options);

/** The level of each channel in dB, and the length in seconds. */
async function hear(file: string) {
  const bytes = await readFile(join(stage.projectsDir, "hall/audio", file));
  // The offsets are those of a WAV file with a plain 44-byte header: channels at byte 22, sample
  // rate at byte 24, sound from byte 44.
  const channels = bytes.readUInt16LE(22);
  const peaks = Array.from({ length: channels }, () => 0);
  // Samples take three bytes and alternate between the channels, so with two of them samples 0, 2,
  // 4 belong to the left.
  for (let at = 44, sample = 0; at < bytes.length; at += 3, sample++) {
    const level = Math.abs(bytes.readIntLE(at, 3)) / 8_388_607;
    peaks[sample % channels] = Math.max(peaks[sample % channels]!, level);
  }
  // Half of full scale gives 20 * log10(0.5) = -6.0, a silent channel -Infinity. At 48,000 Hz and
  // two channels, 288,000 bytes of sound make one second.
  return {
    levels: peaks.map((peak) => (20 * Math.log10(peak)).toFixed(1)),
    seconds: (bytes.length - 44) / 3 / channels / bytes.readUInt32LE(24),
  };
}

const source = (page: Page) => page.inputValue('.vlm-anno-editor [placeholder="audio/my-sound.wav"]');

test("a take comes into the project cut, levelled and with the inputs that were chosen", async () => {
  const page = await enter();
  await record(page, "Breath Study", [2]);
  expect(await page.innerText(".take-level output")).toBe("Peak: -6.0 dB");
  const length = Number(/^[\d.]+/.exec(await page.innerText(".take-facts"))?.[0]);
  const box = (await page.locator(".take-box").boundingBox())!;
  const middle = box.y + box.height / 2;
  await page.mouse.move(box.x + 1, middle);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width / 2, middle);
  await page.mouse.up();
  await page.fill(".take-level input", "-12");
  await page.click("text=Normalize");
  await page.click("text=Use Recording");
  await vi.waitFor(
    async () => expect(await source(page)).toMatch(/^takes\/breath-study_\d{8}\.wav$/),
    10_000,
  );
  const { levels, seconds } = await hear(await source(page));
  // One gain is applied to both channels: the louder goes from -6 to -12, the other from -20 to
  // -26.
  expect(levels).toEqual(["-12.0", "-26.0"]);
  expect(seconds / length).toBeCloseTo(0.5, 1);
});

test("a take that cannot be stored is kept until it is", async () => {
  const page = await enter();
  await record(page, "Encore", []);
  await page.route("**/api/upload-audio/**", (route) => route.abort());
  await page.click("text=Use Recording");
  await page.waitForSelector("text=is not on the server yet");
  // The wait for the download starts before the click, or the event could pass unseen.
  const [saved] = await Promise.all([page.waitForEvent("download"), page.click("text=Save file")]);
  expect(saved.suggestedFilename()).toMatch(/^encore_\d{8}\.wav$/);
  await page.unroute("**/api/upload-audio/**");
  await page.click("text=Retry");
  await vi.waitFor(async () => expect(await source(page)).toMatch(/encore/), 10_000);
  expect((await hear(await source(page))).levels).toEqual(["-6.0"]);
  expect(await page.isVisible("text=is not on the server yet")).toBe(false);
});

test("a take goes on while somebody saves another drawing, also where that takes the page", async () => {
  // The width is part of the shape's id, so waiting for #to3001 means waiting for the new drawing.
  const score = (width: number) => drawing(width, 300, `<rect id="to${width}" width="9" height="9"/>`);
  const script = { "extensions/light.js": "export const on = () => {};" };
  await writeProject(stage.projectsDir, "studio", {
    "score.svg": score(3000),
    "audio/takes/readme.txt": "",
    ...script,
  });
  const page = await stage.enter("studio");
  await page.click("#record-button");
  await page.fill('[placeholder="recording name"]', "Long");
  await page.click(".record-button");
  await page.waitForSelector('.recorder[data-phase="recording"]');
  await writeFile(join(stage.projectsDir, "studio/score.svg"), score(3001));
  await page.waitForSelector("text=A new drawing is ready");
  await page.click(".record-button");
  await page.waitForSelector(".take-preview:not([hidden])");
  await page.click("text=Use Recording");
  await page.waitForSelector("#to3001", { state: "attached" });
  const takes = await readdir(join(stage.projectsDir, "studio/audio"), { recursive: true });
  expect(takes.filter((file) => /long_\d+\.wav$/.test(file))).toHaveLength(1);
});

test("a device that came over plain http plays along, and is told how it can record", async () => {
  const page = await enter({ isElsewhere: true });
  // Browsers give no microphone to a page outside a secure context, so the button leads to advice
  // with the stage's address instead.
  expect(await page.evaluate(() => isSecureContext)).toBe(false);
  await page.click("#record-button");
  expect(await page.innerText("#no-microphone")).toContain(stage.address);
});
