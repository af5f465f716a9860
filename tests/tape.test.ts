/*
 * Plays a five-minute recording on two pages, one of them behind a connection that can be cut. It
 * checks that less than half of the file is fetched beforehand, that both pages sound the same
 * place at one moment, and that the cut page goes on from what it already holds. The project and
 * its audio are written before a page opens, and the listeners attach before playback starts so
 * that they catch the first sound.
 */
import { mkdir, stat } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { type Listener, listenTo, writeNumbered } from "./numberedTape.ts";
import { AS_ONE_MS, closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

/** Seconds. */
const LENGTH = 300;

test("a tape is fetched as it plays, in step on all pages, and sounds on without a network", async () => {
  const stage = await openStage();
  try {
    const score = drawing(
      3000,
      200,
      `<rect x="20" width="2900" height="90" data-velmora="audio(src:tape)"/>`,
    );
    await writeProject(stage.projectsDir, "taped", { "score.svg": score }, { duration_minutes: LENGTH / 60 });
    await mkdir(join(stage.projectsDir, "taped/audio"));
    await writeNumbered(join(stage.projectsDir, "taped/audio/tape.wav"), LENGTH);
    const cable = await stage.layCable();
    const pages = [
      await stage.open("?project=taped"),
      await stage.open("?project=taped", { port: cable.port }),
    ];
    const listeners: Listener[] = [];
    let fetched = 0;
    // Adds up the announced lengths of the responses for the tape on the first page. An answer
    // with part of the file announces that part only, so fetching in pieces keeps the sum small.
    pages[0]!.on("response", async (response) => {
      if (response.url().endsWith("tape.wav")) fetched += Number(response.headers()["content-length"]);
    });
    for (const page of pages) {
      await page.waitForFunction("_projectLoaded && cues.length === 1");
      await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
      // The server has gone through the file for it.
      await expect
        .poll(() => page.locator(".velmora-waveform polyline").first().getAttribute("points"))
        .toMatch(/(\S+ ){500}/);
      await page.mouse.click(5, 5);
      listeners.push(await listenTo(page, "Dry", "tape"));
    }
    const { size } = await stat(join(stage.projectsDir, "taped/audio/tape.wav"));
    expect(fetched).toBeLessThan(size / 2);
    await pages[0]!.evaluate("startPlayback()");
    for (const listener of listeners) expect((await listener.onset()).place).toBeLessThan(0.1);
    // Milliseconds between the two pages, once the different moments of asking are taken out.
    // Asked at 1000 and 1300 ms, places 2.0 and 2.25 s give -300 + 250, so they are 50 ms apart.
    const apart = async () => {
      const [one, other] = await Promise.all(listeners.map((listener) => listener.now()));
      return Math.abs(one!.at - other!.at - (one!.place - other!.place) * 1000);
    };
    await expect.poll(apart, { timeout: 90_000, interval: 1000 }).toBeLessThan(AS_ONE_MS);
    const { place } = (await listeners[1]!.now())!;
    cable.cut();
    for (const listener of listeners) await listener.reset();
    // A listener without an answer counts as no progress, so the poll asks again instead of
    // failing on null.
    const goneOn = async () => ((await listeners[1]!.now())?.place ?? place) - place;
    await expect.poll(goneOn, { timeout: 60_000, interval: 1000 }).toBeGreaterThan(11);
    await expect.poll(apart).toBeLessThan(AS_ONE_MS);
    expect(await listeners[1]!.gaps()).toBe(0);
  } finally {
    await stage.close();
  }
});
