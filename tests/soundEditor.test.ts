/*
 * Follows a sound from the editor to the loudspeakers of three named performers. `enter` gives
 * each a page with an analyser on the master output that keeps the loudest sample so far. One of
 * them makes a shared sound meant for two, another starts the transport, and the peaks tell who
 * has heard it.
 */
import { cp } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, isReady, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;

beforeEach(async () => {
  stage = await openStage();
  await writeProject(
    stage.projectsDir,
    "hall",
    { "score.svg": drawing(3000, 300, "") },
    { duration_minutes: 0.5 },
  );
  await cp("scores/demo-sounds/audio/bell.wav", join(stage.projectsDir, "hall/audio/bell.wav"));
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** A page of somebody with a name, with an ear at what goes to the loudspeakers. */
async function enter(name: string, options = {}): Promise<Page> {
  // The name goes into the storage of the server's origin, so some page of it has to be open
  // first. The project is then loaded with the name already there.
  const page = await stage.open("", options);
  await page.evaluate((mine) => localStorage.setItem("clientName", mine), name);
  await page.goto(`${stage.address}?project=hall`);
  await isReady(page);
  await page.waitForFunction(() => !document.elementFromPoint(300, 200)?.closest("#velmora-loader"));
  await page.evaluate(() => {
    const { output }: { output: AudioNode } = Reflect.get(globalThis, "_velmoraMasterVolChain");
    const ear = new AnalyserNode(output.context);
    // A second branch beside the output's own connections, which stay as they are.
    output.connect(ear);
    const wave = new Float32Array(ear.fftSize);
    const heard = { loudest: 0 };
    Object.assign(globalThis, { heard });
    // The analyser holds its last 2048 samples, about 43 ms at 48 kHz, so a look every 20 ms
    // overlaps the one before. The peak only grows, so even a short sound can be asked for later.
    setInterval(() => {
      ear.getFloatTimeDomainData(wave);
      heard.loudest = Math.max(heard.loudest, ...wave.map(Math.abs));
    }, 20);
  });
  // Browsers let a page sound once somebody has touched it.
  await page.keyboard.press("Shift");
  return page;
}

const loudest = (page: Page) => page.evaluate(() => Reflect.get(globalThis, "heard").loudest as number);

/**
 * The list is opened once and the options are clicked one after the other, so a field that takes
 * several must keep it open in between.
 */
async function choose(page: Page, field: string, ...options: string[]): Promise<void> {
  await page.click(`.vlm-audio-editor label:has-text("${field}") button`);
  for (const option of options) await page.click(`.vlm-audio-editor [role="option"]:has-text("${option}")`);
}

test("a sound made in the editor is heard when the playhead comes, by those for whom it is", async () => {
  const [ana, ben, cat] = [
    await enter("ana"),
    await enter("ben", { width: 740, height: 360, isPhone: true }),
    await enter("cat"),
  ];
  await ana.keyboard.press("Control+e");
  await ana.mouse.dblclick(900, 200);
  await ana.fill('[placeholder="audio/my-sound.wav"]', "bell.wav");
  await ana.click('summary:has-text("More")');
  await choose(ana, "Scope:", "Shared");
  await choose(ana, "Playback:", "ana", "ben");
  await ana.click(".vlm-audio-editor .vlm-dialog-btn--primary");
  // All three pages draw the sound, also the one that is not to play it. The choice of performers
  // concerns hearing and not seeing.
  for (const page of [ana, ben, cat])
    await expect.poll(() => page.locator(".vlm-audio-body").count()).toBe(1);

  await cat.click("#toggle-button");
  for (const page of [ana, ben]) await expect.poll(() => loudest(page)).toBeGreaterThan(0.05);
  // Half a second into the sound.
  const place = await cat.locator(".vlm-audio-object").getAttribute("transform");
  // The first number of the transform is the sound's x. The score's 3000 px last 30 s, so 100 px
  // are a second: a sound at 900 is half a second old at 950.
  const x = Number(/[\d.]+/.exec(place!)) + 50;
  await cat.waitForFunction((along) => Reflect.get(globalThis, "playheadX") > along, x);
  // Silence means something only now that the playhead has passed the start of the sound.
  expect(await loudest(cat)).toBe(0);
});
