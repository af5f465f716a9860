import { existsSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { encodeWAV } from "../client/library/recorder/encodeWAV.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const RATE = 48_000;

let stage: Stage;
const inAudio = (path: string) => join(stage.projectsDir, "hall/audio", path);

async function sound(seconds: number): Promise<Buffer> {
  return Buffer.from(await encodeWAV([new Float32Array(seconds * RATE)], RATE).arrayBuffer());
}

const placed = (id: string, path: string, x: number) => ({
  id,
  kind: "audioObject",
  scope: "shared",
  author: { id: "ana", name: "Ana" },
  createdAt: 1,
  updatedAt: 1,
  anchor: { mode: "scroll" },
  placement: { space: "score", x, y: 50 },
  trigger: { type: "audio", source: { path } },
});

beforeEach(async () => {
  stage = await openStage();
  const items = [
    placed("gone", "drums/kick.wav", 10),
    placed("deep", "drums/old/snare.wav", 500),
    placed("kept", "drums2/kick.wav", 900),
  ];
  await writeProject(stage.projectsDir, "hall", {
    "score.svg": drawing(3000, 300, '<rect width="20" height="20" data-velmora="audio(src:bell)"/>'),
    "audio-objects.json": JSON.stringify({ version: 1, savedAt: 1, items }),
  });
  for (const [path, seconds] of Object.entries({
    "bell.wav": 1,
    "drums/kick.wav": 3,
    "drums/snare.wav": 3,
    "drums2/kick.wav": 3,
  })) {
    await mkdir(join(inAudio(path), ".."), { recursive: true });
    await writeFile(inAudio(path), await sound(seconds));
  }
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (port?: number): Promise<Page> => stage.enter("hall", port ? { port } : {});

async function openManager(page: Page): Promise<void> {
  await page.locator('[data-value="audio-files"]').dispatchEvent("click");
  await page.waitForSelector("#audio-library");
}

/** Seconds of the file that the page would play. */
const heard = (page: Page) =>
  page.evaluate(() =>
    (Reflect.get(globalThis, "audioBufferCache") as Map<string, AudioBuffer>)
      .get("bell.wav")
      ?.duration.toFixed(1),
  );

test("a folder is gone through by ear, thrown away with what plays it, and comes back beside a new one", async () => {
  const [ana, ben] = await Promise.all([enter(), enter()]);
  const objects = (page: Page) => page.locator("rect.vlm-audio-body").count();
  await vi.waitFor(async () => expect(await objects(ben)).toBe(3), 10_000);

  await openManager(ana);
  await ana.click("#audio-library >> text=drums/");
  await ana.waitForSelector(".audio-name >> text=snare.wav");
  const playing = () => ana.locator('.audio-row:has-text("■")').innerText();
  await ana.keyboard.press("ArrowDown");
  expect(await playing()).toContain("kick.wav");
  await ana.keyboard.press("ArrowDown");
  expect(await playing()).toContain("snare.wav");

  await ana.click("text=< back");
  await ana.click('.audio-row:has-text("drums/") >> text=×');
  await ana.waitForSelector('text=Folder "drums" contains 2 files.');
  await ana.click("text=Move to trash");
  for (const page of [ana, ben]) await vi.waitFor(async () => expect(await objects(page)).toBe(1), 10_000);
  expect(existsSync(inAudio("drums"))).toBe(false);

  await mkdir(inAudio("drums"));
  await ana.click("text=view trash");
  const restore = async (to: string) => {
    await ana.click('button:text-is("Restore")');
    await ana.click(`#audio-folders >> text=${to}`);
  };
  await restore("Root (audio/)");
  await ana.waitForSelector('text=Failed to restore: "drums" already exists.');
  await restore("drums2/");
  await ana.waitForSelector("text=Trash is empty.");
  expect(existsSync(inAudio("drums2/drums/kick.wav"))).toBe(true);
});

test("sounds come from a performer's own device into the folder that is open", async () => {
  const page = await enter();
  await openManager(page);
  await page.click("#audio-library >> text=drums/");
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.click("text=+ files")]);
  const files = ["low.wav", "high.wav"].map((name) => ({ name, mimeType: "audio/wav" }));
  const buffer = await sound(1);
  await chooser.setFiles(files.map((file) => ({ ...file, buffer })));
  await page.waitForSelector(".audio-name >> text=low.wav");
  expect(existsSync(inAudio("drums/high.wav"))).toBe(true);
});

test("a sound that is replaced is heard anew on every screen, also on one that was away", async () => {
  const cable = await stage.layCable();
  const [ana, ben, cut] = await Promise.all([enter(), enter(), enter(cable.port)]);
  for (const page of [ben, cut]) await vi.waitFor(async () => expect(await heard(page)).toBe("1.0"), 10_000);
  const noticed = cut.waitForEvent("console", (line) => line.text().includes("fallen silent"));
  cable.cut();
  await noticed;

  await ana.click("#annotation-toggle");
  await ana.mouse.dblclick(800, 500);
  await ana.check("#vlm-exec-chk");
  await ana.setInputFiles('.source-buttons [type="file"]', {
    name: "bell.wav",
    mimeType: "audio/wav",
    buffer: await sound(2),
  });
  await ana.waitForSelector("text=file already exists");
  expect(await heard(ben)).toBe("1.0");
  await ana.click("text=Overwrite");
  await ana.waitForSelector("text=uploaded: bell.wav");
  await vi.waitFor(async () => expect(await heard(ben)).toBe("2.0"), 10_000);
  expect(await heard(cut)).toBe("1.0");
  cable.mend();
  await vi.waitFor(async () => expect(await heard(cut)).toBe("2.0"), 20_000);

  // As an audio program does that runs beside the server.
  await writeFile(inAudio("bell.wav"), await sound(3));
  for (const page of [ana, ben, cut])
    await vi.waitFor(async () => expect(await heard(page)).toBe("3.0"), 20_000);
});
