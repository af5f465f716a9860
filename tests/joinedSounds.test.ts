/*
 * Checks that a long sound is heard at the same place on all devices, also on those that are
 * touched late or come late. A tone is written into two projects, one for each test, so that the
 * state of one room does not reach the other. Each page is asked when its sound would have begun
 * by the clock. Pages that hear the same place give the same moment, whenever they joined.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { encodeWAV } from "../client/library/recorder/encodeWAV.ts";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

const RATE = 8000;
let stage: Stage;

beforeAll(async () => {
  stage = await openStage();
  const drone = `<rect data-velmora="audio(src:drone)" x="300" y="100" width="2500" height="100"/>
    <rect data-velmora="button(label:'End', trigger:stop(uid:drone))" x="300" y="20" width="60" height="40"/>`;
  // Forty seconds at 8000 samples a second make 320,000 samples of a 220 Hz sine, at a loudness
  // that stays clear of the limit of 1.
  const tone = new Float32Array(RATE * 40).map(
    (_, index) => 0.3 * Math.sin((2 * Math.PI * 220 * index) / RATE),
  );
  const file = Buffer.from(await (await encodeWAV([tone], RATE)).arrayBuffer());
  for (const name of ["hall", "garden"]) {
    // A score of 3000 units that lasts a minute moves 50 units a second, so the drone at 300
    // begins after about 6 seconds of playing, well within the 20 that the checks wait.
    const files = { "score.svg": drawing(3000, 300, drone) };
    await writeProject(stage.projectsDir, name, files, { duration_minutes: 1 });
    // Has to follow writeProject, since mkdir without the recursive option needs the project's
    // folder to exist.
    await mkdir(join(stage.projectsDir, name, "audio"));
    await writeFile(join(stage.projectsDir, name, "audio/drone.wav"), file);
  }
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

/** A device that nobody has touched. Whatever playwright itself asks of a page counts as a touch. */
async function enter(project: string) {
  const page = await stage.open(`?project=${project}`);
  // The state of untouched pages is read through this session. A check with evaluate would itself
  // unlock the sound and make the test meaningless.
  const session = await page.context().newCDPSession(page);
  const read = async (expression: string) =>
    (await session.send("Runtime.evaluate", { expression, returnByValue: true })).result.value;
  // The moment is the clock in seconds less the place within the sound: a page that hears second
  // 12 when the clock says 1000 gives 988, and still gives 988 five seconds later.
  return {
    page,
    asksForTouch: () => read(`document.getElementById("touch-notice") !== null`),
    /** When the drone would have begun for all that this page hears of it; null while it is silent. */
    droneSince: async (): Promise<number | null> =>
      read(`sharedAudioCtx.state === "running" && activeAudioCues.get("drone")?.place
        ? (performance.timeOrigin + performance.now()) / 1000 - activeAudioCues.get("drone").place.seconds
        : null`),
  };
}

const soon = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 20_000, interval: 100 });

test("a page asks for a touch in time, and joins a long sound where the others are", async () => {
  const [ana, ben] = [await enter("hall"), await enter("hall")];
  for (const { asksForTouch } of [ana, ben]) await soon(async () => expect(await asksForTouch()).toBe(true));
  // This click is at once Ana's touch and the start of the score. Ben has not touched his page, so
  // he has to stay silent even after the pause below.
  await ana.page.click("#toggle-button");
  await soon(async () => expect(await ana.droneSince()).not.toBeNull());
  await ana.page.waitForTimeout(1500);
  expect(await ben.droneSince()).toBeNull();
  const cat = await enter("hall");
  await soon(async () => expect(await cat.asksForTouch()).toBe(true));
  // The place of the sound on the screen is taken from Ana's page, which may be asked freely since
  // she has touched it.
  const drawn = (await ana.page.locator("[data-velmora]").first().boundingBox())!;
  for (const { page, asksForTouch, droneSince } of [ben, cat]) {
    // A touch on the sound itself does not pause it.
    await page.mouse.click(700, drawn.y + drawn.height / 2);
    await soon(async () => expect(await droneSince()).not.toBeNull());
    expect(await asksForTouch()).toBe(false);
  }
  await ana.page.waitForTimeout(600);
  const since = await ana.droneSince();
  // A busy page may begin a sound so much late.
  for (const { droneSince } of [ben, cat]) expect(Math.abs((await droneSince())! - since!)).toBeLessThan(1);
});

test("who comes while the score rests within a long sound, or later, joins the others there, and hears nothing that has been stopped", async () => {
  const ana = await enter("garden");
  await ana.page.click("#toggle-button");
  await soon(async () => expect(await ana.droneSince()).not.toBeNull());
  await ana.page.click("#toggle-button");
  await ana.page.waitForTimeout(1000);
  // Both arrive while the score rests, but Eva touches her page only after it plays again, so one
  // joins during the rest and the other later.
  const [ben, eva] = [await enter("garden"), await enter("garden")];
  const hearsTheSame = async ({ page, droneSince }: typeof ana) => {
    await page.mouse.click(700, 600);
    await soon(async () =>
      expect(Math.abs((await droneSince())! - (await ana.droneSince())!)).toBeLessThan(0.5),
    );
  };
  await hearsTheSame(ben);
  await ana.page.click("#toggle-button");
  await hearsTheSame(eva);

  // The button stands in the score and carries the cue that stops the drone. The events are sent
  // to it directly, so it need not be within reach of a mouse.
  for (const type of ["pointerdown", "pointerup"])
    await ana.page.locator(".velmora-cue-button").dispatchEvent(type, { button: 0 });
  await soon(async () => expect(await ben.droneSince()).toBeNull());
  const cat = await enter("garden");
  await cat.page.mouse.click(700, 600);
  // Silence cannot be waited for, so the page gets two seconds in which a sound could wrongly
  // begin.
  await cat.page.waitForTimeout(2000);
  expect(await cat.droneSince()).toBeNull();
});
