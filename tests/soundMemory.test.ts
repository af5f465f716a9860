/*
 * Proves that a page lets go of a project's sounds when it loads another. A project with looping,
 * pooled and impulse cues is played until its buffers, active cues and drawn elements exist, and
 * the page keeps weak references to them. After the change to a silent project, garbage is
 * collected by force until none of them is left. No step may hold one of these objects strongly,
 * or it would survive for the test's own sake.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { wavFile } from "../tools/wavFile.mjs";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

/** Of the page: what the sounds of a project take, and what it takes to hear some of them. */
interface SoundPage {
  /**
   * Decoded sounds. The test expects three for the four cues, as two cues share one file and the
   * folder holds two.
   */
  audioBufferCache: Map<string, AudioBuffer>;
  audioPools: Map<string, unknown>;
  activeAudioCues: Map<string, unknown>;
  loadProject(name: string): Promise<boolean>;
  /**
   * Set by the test itself: weak references, which do not keep their objects alive.
   */
  leftBehind: WeakRef<object>[];
}

test("the memory that a project's sounds take is free once another project is open", async () => {
  const stage = await openStage();
  const cues = [
    "audio(src:tone, uid:forth, loop:0)",
    "audio(src:tone, uid:back, speed:-1, loop:0)",
    "audioPool(path:drops, poly:0)",
    "audioImpulse(path:drops, rate:600)",
  ];
  const fields = cues.map(
    (cue, index) => `<rect x="${100 + index * 200}" width="150" height="90" data-velmora="${cue}"/>`,
  );
  await writeProject(stage.projectsDir, "loud", { "score.svg": drawing(1000, 600, fields.join("")) });
  await writeProject(stage.projectsDir, "silent", { "score.svg": drawing(1000, 200, "") });
  await mkdir(join(stage.projectsDir, "loud/audio/drops"), { recursive: true });
  for (const name of ["tone", "drops/one", "drops/two"]) {
    // One second of a constant 0.1 at 48 kHz, 48,000 samples in all.
    const sound = wavFile(new Float32Array(48_000).fill(0.1), 48_000);
    await writeFile(join(stage.projectsDir, `loud/audio/${name}.wav`), sound);
  }
  try {
    // All fields are on the screen at once.
    const page = await stage.open("?project=loud", { width: 2000 });
    await page.waitForFunction("_projectLoaded && cues.length === 4 && audioBufferCache.size === 3");
    await page.mouse.click(5, 5);
    for (const field of await page.locator(".velmora-waveform > rect").all()) await field.click();
    await page.waitForFunction("activeAudioCues.size >= 4");
    // A cue whose uid no shape of the score has, so the sound is started without a field of its
    // own.
    const sound = JSON.stringify({ src: "tone", uid: "nowhere", loop: 0 });
    await page.evaluate(`import("/client/audio.js").then((audio) => audio.handleAudioCue(${sound}))`);
    // An element that this test holds itself would not go.
    await page.waitForFunction("document.querySelector('[data-live-audio]') !== null");
    await page.evaluate(() => {
      const here = globalThis as unknown as SoundPage;
      const drawn = document.querySelectorAll(".velmora-waveform, [data-live-audio]");
      // This array holds its objects strongly, but only until the function returns. It is filled
      // while everything still plays, as later there would be nothing to point at.
      const held = [
        ...here.audioBufferCache.values(),
        ...here.activeAudioCues.values(),
        ...drawn,
      ] as object[];
      here.leftBehind = held.map((thing) => new WeakRef(thing));
    });
    await page.evaluate(() => (globalThis as unknown as SoundPage).loadProject("silent"));

    const devtools = await page.context().newCDPSession(page);
    // Collects before each look and gives class names, so a failure says what kind of object has
    // stayed. References that are dead add nothing to the list. Pools are told by their keys,
    // which must be gone too.
    const left = async () => {
      await devtools.send("HeapProfiler.collectGarbage");
      return page.evaluate(() => {
        const { leftBehind, audioPools } = globalThis as unknown as SoundPage;
        const things = leftBehind.flatMap((reference) => reference.deref() ?? []);
        return [...things.map((thing) => thing.constructor.name), ...audioPools.keys()];
      });
    };
    // Guards against an empty proof: with nothing recorded, the next expectation would pass at
    // once.
    expect(await page.evaluate("leftBehind.length")).toBeGreaterThan(10);
    // Repeated, since what a page still finishes after the change may hold an object past the
    // first collection.
    await expect.poll(left, { timeout: 10_000 }).toEqual([]);
  } finally {
    await stage.close();
  }
});
