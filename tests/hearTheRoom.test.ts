/*
 * Feeds the browser a made-up recording as its microphone and opens the same score on three pages,
 * one of them as if from another machine. That page has to show the sound although it has no
 * microphone of its own. The messages that reach outside software are then judged by the time
 * between them, which shows whether several pages report the same clap.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { encodeWAV } from "../client/library/recorder/encodeWAV.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const RATE = 48_000;

let stage: Stage;
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "velmora-room-"));
  // Nine seconds hold six claps: a tone of 300 Hz for the first 24,000 samples of every 72,000,
  // then silence for a second.
  const microphone = join(folder, "claps.wav");
  // One every one and a half seconds, over and over: so seldom and so long that a busy screen shows each for itself.
  const claps = new Float32Array(RATE * 9).map((_, index) =>
    index % (1.5 * RATE) < RATE / 2 ? 0.5 * Math.sin((2 * Math.PI * 300 * index) / RATE) : 0,
  );
  await writeFile(microphone, Buffer.from(await (await encodeWAV([claps], RATE)).arrayBuffer()));
  stage = await openStage({ microphone });
  // The first shape turns the microphone on, the second grows from one to three times its width
  // with the loudness, and the third sends a message when it passes 0.25.
  const score = `<rect data-velmora="adc(trig:auto)" x="10" y="10" width="20" height="20"/>
    <rect id="ear" data-velmora="scale(sx:follow(adc.amp, 1, 3))" x="100" y="50" width="40" height="40"/>
    <rect data-velmora="osc(addr:clap, trig:adc.amp>0.25)" x="200" y="50" width="40" height="40"/>`;
  await writeProject(stage.projectsDir, "hall", { "score.svg": drawing(3000, 300, score) });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
  await rm(folder, { recursive: true });
});

test("one microphone moves every screen, and outside software hears of each sound once", async () => {
  // To its browser, a page from another machine is not safe enough for a microphone.
  const tablet = await stage.open("?project=hall", { isElsewhere: true });
  await tablet.locator("#ear").waitFor();
  await stage.open("?project=hall");
  await stage.open("?project=hall");
  const widths: number[] = [];
  await vi.waitFor(
    async () => {
      // All widths are kept, because the loud and the quiet moment fall into different rounds of
      // the wait.
      widths.push(await tablet.locator("#ear").evaluate((ear) => ear.getBoundingClientRect().width));
      expect(Math.max(...widths)).toBeGreaterThan(1.5 * Math.min(...widths));
    },
    { timeout: 10_000 },
  );

  const claps = () => stage.heard.filter(({ address }) => address === "/velmora/clap").map(({ at }) => at);
  await vi.waitFor(() => expect(claps().length).toBeGreaterThan(4), { timeout: 10_000 });
  // The first clap has none before it and is given a distance of 1000 ms, so that it passes.
  const apart = claps().map((at, index, all) => at - (all[index - 1] ?? at - 1000));
  // Claps begin 1500 ms apart, while a second page that reported the same one would follow almost
  // at once; 500 lies well between.
  expect(Math.min(...apart)).toBeGreaterThan(500);
});
