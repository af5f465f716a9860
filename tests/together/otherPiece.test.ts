import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "../stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const get = (page: Page, name: string) => page.evaluate((key) => Reflect.get(globalThis, key), name);

const isOpen = (page: Page, name: string) =>
  page.waitForFunction(
    (project) =>
      Reflect.get(globalThis, "_projectLoaded") && Reflect.get(globalThis, "currentProject") === project,
    name,
  );

async function enter(name: string): Promise<Page> {
  const page = await stage.open(`?project=${name}`);
  await isOpen(page, name);
  return page;
}

const choose = (page: Page, name: string) =>
  page.evaluate((project) => Reflect.get(globalThis, "openProjectByName")(project), name);

/** Scores of 100 units a second. */
const write = (name: string, content: string, width = 6000) =>
  writeProject(
    stage.projectsDir,
    name,
    { "score.svg": drawing(width, 400, content) },
    { duration_minutes: width / 6000 },
  );

const cue = (x: number, text: string) =>
  `<rect data-velmora="${text}" x="${x}" y="0" width="4" height="50"/>`;

test("what the last piece has still to come changes nobody's speed in the next one", async () => {
  await write("tide", cue(100, "speed(4, dur:8)"));
  await write("reef", "");
  const [mover, player] = [await enter("tide"), await enter("reef")];
  await mover.click("#toggle-button");
  await expect.poll(() => get(mover, "speedMultiplier")).toBeGreaterThan(1.2);
  await player.click("#toggle-button");
  await mover.evaluate(() => Reflect.get(globalThis, "handleCueTrigger")("speed(2, tdelay:4)"));
  await choose(mover, "reef");
  await isOpen(mover, "reef");
  // The ramp would have come to its end by then, and the cue that waits to its turn.
  await player.waitForTimeout(8000);
  expect([await get(mover, "speedMultiplier"), await get(player, "speedMultiplier")]).toEqual([1, 1]);
});

test("speeds that are written in the last piece hold nowhere in the next one, however slowly that comes", async () => {
  await write("tide", cue(900, "speed(4)"));
  await write("reef", "");
  const [mover, player] = [await enter("tide"), await enter("reef")];
  await player.click("#toggle-button");
  await expect.poll(() => get(player, "playheadX")).toBeGreaterThan(300);
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  await mover.route("**/reef/score.svg", async (route) => {
    await arrival;
    await route.continue();
  });
  await choose(mover, "reef");
  await expect.poll(() => get(player, "playheadX")).toBeGreaterThan(1200);
  expect(await get(player, "speedMultiplier")).toBe(1);
  arrive();
  await isOpen(mover, "reef");
  expect(await get(mover, "speedMultiplier")).toBe(1);
});

const fader = `<line id="way" x1="100" y1="100" x2="300" y2="100" stroke="#000"/>
  <circle id="knob" cx="100" cy="100" r="9" data-velmora="o2p(path:way, uid:fader1, trig:touch)"/>`;

/** How far along its way the fader stands. */
const faderAt = async (page: Page) => {
  const [way, knob] = await Promise.all(["#way", "#knob"].map((id) => page.locator(id).boundingBox()));
  return (knob!.x + knob!.width / 2 - way!.x) / way!.width;
};

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** A device on a slow network: its load, its line and each word of the room begin or come so many ms later. */
async function enterSlowly(name: string, { loading = 0, connecting = 0, hearing = 0 }): Promise<Page> {
  const page = await stage.open("");
  await page.routeWebSocket(/page=/, async (line) => {
    await wait(connecting);
    const room = line.connectToServer();
    room.onMessage((word) => void wait(hearing).then(() => line.send(word)));
  });
  await page.route("**/api/score-files/*", async (route) => {
    await wait(loading);
    await route.continue();
  });
  await page.goto(`${stage.address}?project=${name}`);
  await isOpen(page, name);
  return page;
}

async function dragFader(page: Page, share: number): Promise<void> {
  const [way, knob] = await Promise.all(["#way", "#knob"].map((id) => page.locator(id).boundingBox()));
  await page.mouse.move(knob!.x + knob!.width / 2, knob!.y + knob!.height / 2);
  await page.mouse.down();
  await page.mouse.move(way!.x + way!.width * share, way!.y, { steps: 5 });
  await page.mouse.up();
}

/** The loading card may still cover it. */
const putFader = (page: Page, share: number) =>
  expect
    .poll(async () => {
      await dragFader(page, share);
      return faderAt(page);
    })
    .toBeCloseTo(share, 1);

test("a fader stands where the others have it in this piece, however late the room is heard", async () => {
  for (const name of ["tide", "reef"]) await write(name, fader);
  const [inTide, inReef] = [await enter("tide"), await enter("reef"), await enter("tide")];
  await putFader(inTide, 0.7);
  const hearsTide = await enterSlowly("reef", { loading: 300, hearing: 500 });
  await hearsTide.waitForTimeout(1000);
  for (const page of [inReef, hearsTide]) expect(await faderAt(page)).toBeCloseTo(0, 1);

  await putFader(inReef, 0.4);
  for (const line of [{ loading: 300, hearing: 500 }, { connecting: 1500 }]) {
    const late = await enterSlowly("reef", line);
    await expect.poll(() => faderAt(late)).toBeCloseTo(0.4, 1);
    // Longer than all is under way that the room tells a newcomer, and the other way round.
    await late.waitForTimeout(3000);
    for (const page of [inReef, late]) expect(await faderAt(page)).toBeCloseTo(0.4, 1);
  }
});

test("who waits at the start screen is led to the piece that somebody opens, and plays it with them", async () => {
  for (const name of ["tide", "reef"]) await write(name, "");
  const [conductor, ...players] = [await enter("tide"), await enter("tide"), await enter("tide")] as const;
  const choices = (page: Page) => page.locator(".splash-project", { hasText: "Open in the room" });
  for (const player of players) {
    await player.click("#hamburger-dropdown > button");
    await player.click('[data-value="splash"]');
  }
  await choose(conductor, "reef");
  await isOpen(conductor, "reef");
  for (const player of players) {
    await expect
      .poll(() => choices(player).locator(".splash-project-name").allInnerTexts())
      .toEqual(["reef"]);
    await choices(player).click();
    await isOpen(player, "reef");
  }
  await conductor.click("#toggle-button");
  for (const player of players) await expect.poll(() => get(player, "playheadX")).toBeGreaterThan(50);
});

test("a pad that a preset moves in the last piece moves none in the next one", async () => {
  const pad = `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:kite)" x="20" y="100" width="200" height="200"/>
    <circle id="kite" cx="120" cy="200" r="9"/>`;
  for (const name of ["tide", "reef"]) await write(name, pad);
  const page = await enter("tide");
  const kiteAt = () =>
    page.evaluate(() => Reflect.get(globalThis, "_controlXYPads").wind?.captureState().kite.x as number);
  const before = await kiteAt();
  await page.evaluate("controlXYPresets.tweenTo({ wind: { kite: { x: 1, y: 1 } } }, { dur: 5 })");
  await expect.poll(kiteAt).toBeGreaterThan(before);
  await choose(page, "reef");
  await isOpen(page, "reef");
  await wait(5000);
  expect(await kiteAt()).toBe(before);
});

test("what a piece has left behind is gone from the next one, and from the same one opened again", async () => {
  for (const name of ["calm", "tide", "reef"]) await write(name, fader);
  const look = (page: Page) =>
    page.evaluate(() => {
      const read = (name: string) => Reflect.get(globalThis, name);
      const level = read("_mixerAPI").getMaster().gain.toFixed(2);
      return { level, signals: read("velmoraParamBus").snapshot("fader1.") };
    });
  const fresh = await look(await enter("calm"));
  const page = await enter("tide");
  for (const next of ["reef", "reef", "tide"]) {
    await putFader(page, 0.7);
    await page.evaluate("_mixerAPI.setMasterGain(0); velmoraParamBus.set('fader1.left', 1)");
    await expect.poll(async () => (await look(page)).level).toBe("0.00");
    await choose(page, next);
    await expect.poll(() => look(page)).toEqual(fresh);
    await isOpen(page, next);
  }
});
