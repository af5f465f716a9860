import { copyFile, mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const dot = drawing(10, 10, '<circle cx="5" cy="5" r="5"/>');

/** Pages, texts, pictures and films that nobody has seen before the network goes. */
async function writeTour(): Promise<void> {
  const page = drawing(
    400,
    200,
    `<style>@font-face { font-family: Hand; src: url(../fonts/hand.woff2) }</style>
    <image id="linked" href="../plates/dot.svg" width="20" height="20"/>
    <rect id="use(path:signs)" x="100" width="50" height="50"/>
    <rect id="pictured" data-velmora="image(src:moon.svg)" width="50" height="50"/>`,
  );
  await writeProject(stage.projectsDir, "tour", {
    "score.svg": drawing(
      4000,
      200,
      `<circle data-velmora="page(first:60)" cx="3000" cy="50" r="9"/>
      <circle id="words" data-velmora="text(pick:words.txt, dur:60)" cx="3100" cy="50" r="9"/>
      <circle id="film" data-velmora="video(file:film.webm, uid:film, loop:0)" cx="3200" cy="50" r="9"/>`,
    ),
    "pages/first.svg": page,
    "plates/dot.svg": dot,
    "blocks/signs/star.svg": drawing(10, 10, "<title>star</title>"),
    "fonts/hand.woff2": "a font",
    "images/moon.svg": dot,
    "texts/words.txt": "sotto voce",
  });
  await mkdir(join(stage.projectsDir, "tour/video"));
  await copyFile("client/cues/video/twoSeconds.webm", join(stage.projectsDir, "tour/video/film.webm"));
}

const fire = (page: Page, cue: string) =>
  page.evaluate((text) => void Reflect.get(globalThis, "handleCueTrigger")(text), cue);

/** A picture that is asked for on a dead line neither comes nor fails. */
function canBeSeen(picture: string): Promise<boolean> {
  const image = new Image();
  image.src = document.querySelector(picture)?.getAttribute("href") ?? "";
  const isDecoded = image.decode().then(
    () => true,
    () => false,
  );
  return Promise.race([isDecoded, new Promise<false>((resolve) => setTimeout(resolve, 500, false))]);
}

test.for(["is gone", "falls silent"])(
  "a device shows what its cues need when the network %s",
  async (how) => {
    await writeTour();
    const cable = await stage.layCable();
    const page = await stage.enter("tour", { port: cable.port });
    // The playhead would meet the film last.
    await page.waitForFunction(() =>
      (performance.getEntriesByType("resource") as PerformanceResourceTiming[]).some(
        ({ name, initiatorType, decodedBodySize }) =>
          name.endsWith("/film.webm") && initiatorType === "fetch" && decodedBodySize > 0,
      ),
    );
    if (how === "is gone") await page.context().setOffline(true);
    else cable.cut();

    await fire(page, "text(pick:words.txt, dur:60)");
    await page.getByText("sotto voce").waitFor({ timeout: 5000 });
    await fire(page, "video(file:film.webm, uid:film, loop:0)");
    await page.waitForFunction(
      () => document.querySelector<HTMLVideoElement>("video#film")?.currentTime,
      undefined,
      { timeout: 5000 },
    );
    await fire(page, "page(first:60)");
    const readFont = () =>
      page.evaluate(async () => {
        const rules = document.querySelector("#singlePage-content style")?.textContent ?? "";
        const signal = AbortSignal.timeout(500);
        const font = await fetch(/url\("?(.*?)"?\)/.exec(rules)?.[1] ?? "", { signal }).catch(() => null);
        return font?.text();
      });
    await expect.poll(readFont).toBe("a font");
    await page.waitForSelector("#singlePage-content [data-use-file='star.svg']", { state: "attached" });
    for (const picture of ["#linked", ".velmora-image image"])
      await expect.poll(() => page.evaluate(canBeSeen, `#singlePage-content ${picture}`)).toBe(true);
  },
);

test("a piece that did not open while the server was away can be chosen as soon as that is back", async () => {
  for (const piece of ["tide", "reef"]) await writeProject(stage.projectsDir, piece, { "score.svg": dot });
  const page = await stage.enter("tide");
  const back = stage.restartServer(3000);
  await page.evaluate(() => void Reflect.get(globalThis, "openProjectByName")("reef"));
  await page.getByText("The server does not answer").waitFor();
  await back;
  await page.click(".splash-project:has-text('reef')");
  await page.waitForFunction(() => Reflect.get(globalThis, "currentProject") === "reef");
  await page.getByText("The server does not answer").waitFor({ state: "hidden" });
});
