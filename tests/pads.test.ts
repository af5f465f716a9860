/*
 * Moves handles over their pads with the mouse on several pages, and checks that the others show
 * the same place, even after the line was cut, the network hung or the server was restarted. The
 * helpers measure boxes on the screen and turn them into fractions of the pad, so pages of
 * different sizes can be compared. The last test saves a preset on one page, closes that page and
 * lets a cue recall it on the rest.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

type Entering = Parameters<Awaited<ReturnType<typeof openStage>>["enter"]>[1];

async function enterPads(stage: Awaited<ReturnType<typeof openStage>>, options?: Entering): Promise<Page> {
  const page = await stage.open("?project=pads", options);
  await page.waitForSelector(".controlxy-handle");
  // Waits until the score itself is on top at this point; anything lying over it would take the
  // mouse events meant for the handles.
  await page.waitForFunction(() => document.elementFromPoint(600, 300)?.closest("#scoreContainer"));
  return page;
}

const SCORE = drawing(
  3000,
  600,
  `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:kite)" x="20" y="100" width="160" height="300" fill="#eee"/>
   <circle id="kite" cx="20" cy="20" r="16"/>
   <rect id="sea" data-velmora="controlXY(uid:sea, touchpt:boat)" x="200" y="100" width="160" height="300" fill="#eee"/>
   <circle id="boat" cx="220" cy="20" r="16"/>`,
);

/**
 * Handle first, then pad: `boxes` answers in this order, and the helpers take the two apart by
 * position.
 */
const KITE = ["kite", "wind"];
const BOAT = ["boat", "sea"];

/** Where the kite is on a page's screen, and the ground that it flies over, in px. */
const boxes = (page: Page, pad = KITE) =>
  page.evaluate(
    (ids) =>
      ids.map((id) => {
        const { x, y, width, height } = document.getElementById(id)!.getBoundingClientRect();
        return { x, y, width, height };
      }),
    pad,
  );

/** From 0 to 1, as it is seen. */
async function placeOn(page: Page, pad = KITE): Promise<[x: number, y: number]> {
  const [kite, wind] = await boxes(page, pad);
  const across = (kite!.x + kite!.width / 2 - wind!.x) / wind!.width;
  const down = (kite!.y + kite!.height / 2 - wind!.y) / wind!.height;
  // Screens count downwards and pads upwards, hence 1 - down: a handle whose centre is 80 % of the
  // way down stands at 0.2. Two decimals absorb small fractions of a pixel, so places can be
  // compared for equality.
  return [Number(across.toFixed(2)), Number((1 - down).toFixed(2))];
}

async function flyTo(page: Page, x: number, y: number, pad = KITE): Promise<void> {
  const [kite, wind] = await boxes(page, pad);
  await page.mouse.move(kite!.x + kite!.width / 2, kite!.y + kite!.height / 2);
  await page.mouse.down();
  // The steps make the browser report a row of places on the way, where a single jump would give
  // only the end.
  await page.mouse.move(wind!.x + x * wind!.width, wind!.y + (1 - y) * wind!.height, { steps: 25 });
  await page.mouse.up();
}

const isAt = (page: Page, x: number, y: number, pad = KITE) =>
  vi.waitFor(async () => expect(await placeOn(page, pad)).toEqual([x, y]), { timeout: 15_000 });

test("a pad stands where it was moved on every screen, whatever became of lines and server meanwhile", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "pads", { "score.svg": SCORE });
  const enter = (options?: Entering) => enterPads(stage, options);
  // The first one speaks for the room.
  const laptop = await enter();
  const cable = await stage.layCable();
  const tablet = await enter({ port: cable.port, width: 800, height: 1100 });
  await isAt(laptop, 0.5, 0.5);
  expect(stage.heard).toEqual([]);

  await flyTo(tablet, 0.9, 0.2);
  await isAt(laptop, 0.9, 0.2);
  await vi.waitFor(() => expect(stage.heard.at(-1)!.args[0]).toBeCloseTo(0.9, 1));
  // The flight went from 0.5 to 0.9 across, so its values only rise; a repeated or stale one would
  // differ from the sorted set.
  const heard = stage.heard.map(({ args }) => Number(args[0]));
  // Each place once, and none from two pages in turn.
  expect(heard).toEqual([...new Set(heard)].sort((one, other) => one - other));

  await tablet.setViewportSize({ width: 1100, height: 800 });
  // The score begins at the middle of the window again.
  await vi.waitFor(async () => expect((await boxes(tablet))[1]!.x).toBeGreaterThan(550));
  cable.cut();
  await flyTo(tablet, 0.25, 0.75);
  // The browser takes a while to see that the line is dead.
  await tablet.waitForFunction("socket?.readyState !== WebSocket.OPEN", undefined, { timeout: 20_000 });
  cable.mend();
  await isAt(laptop, 0.25, 0.75);

  await stage.restartServer();
  await vi.waitFor(
    async () => expect(await laptop.evaluate(() => Reflect.get(globalThis, "socket")?.readyState)).toBe(1),
    { timeout: 10_000 },
  );
  await new Promise((resolve) => setTimeout(resolve, 300));
  // This page comes after the restart and has another width, so the place has to reach it from the
  // server or from a page that outlived the restart.
  await isAt(await enter({ width: 1000 }), 0.25, 0.75);
  await stage.close();
});

test("what two hands have moved while the network hung stays, also where somebody else has moved one of it", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "pads", { "score.svg": SCORE });
  const laptop = await enterPads(stage);
  const cable = await stage.layCable();
  const tablet = await enterPads(stage, { port: cable.port });
  await flyTo(laptop, 0.9, 0.9, BOAT);
  await isAt(tablet, 0.9, 0.9, BOAT);
  cable.hold();
  await flyTo(tablet, 0.9, 0.2);
  await flyTo(tablet, 0.25, 0.75, BOAT);
  // The kite is moved on both sides, first on the tablet and then here, and the later place has to
  // win. The boat is moved on the tablet alone while the line hangs, so the laptop's older place
  // must give way.
  await flyTo(laptop, 0.1, 0.5);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  cable.mend();
  await isAt(laptop, 0.25, 0.75, BOAT);
  for (const page of [laptop, tablet]) await isAt(page, 0.1, 0.5);
  expect(await placeOn(tablet, BOAT)).toEqual([0.25, 0.75]);
  await stage.close();
});

test("a cue recalls a preset on every screen, also once the one that has kept it is gone", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "pads", { "score.svg": SCORE });
  const [maker, other] = await Promise.all([enterPads(stage), enterPads(stage)]);
  const presets = (page: Page, what: string) => page.evaluate(`controlXYPresets.${what}`);
  await flyTo(maker, 0.9, 0.2);
  await isAt(maker, 0.9, 0.2);
  await presets(maker, 'save("high")');
  await vi.waitFor(async () => expect(await presets(other, "list()")).toEqual(["high"]), 10_000);
  await maker.context().close();
  const late = await enterPads(stage);
  // Moved away from the preset, so that the recall below has something to change.
  await flyTo(late, 0.1, 0.5);
  await isAt(other, 0.1, 0.5);
  // Each screen by itself, as the playhead fires it.
  for (const page of [other, late])
    await page.evaluate('void handleCueTrigger("ui(action:controlXYRecall, preset:high)")');
  for (const page of [other, late]) await isAt(page, 0.9, 0.2);
  expect(JSON.parse(String(await presets(late, "export()"))).items).toMatchObject([
    { kind: "preset", name: "high" },
  ]);
  await stage.close();
});
