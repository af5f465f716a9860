import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

/** How far two screens may differ: nobody sees one frame. */
const FRAME_MS = 1000 / 60;

/** Wheels that turn from the beginning, by the seconds of a round; one that its cue starts, one that waits for a hand. */
const ROUNDS = { slow: 7, quick: 2.3, cued: 5, held: 3 };
const wheel = (id: keyof typeof ROUNDS, x: number, more = "") =>
  `<rect id="${id}" data-velmora="rotate(dur:${ROUNDS[id]}${more})" x="${x}" y="50" width="30" height="20"/>`;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  const wheels = [
    wheel("slow", 20),
    wheel("quick", 60),
    wheel("cued", 2, ", trig:playhead"),
    wheel("held", 100, ", init:armed"),
  ];
  const score = drawing(3000, 200, wheels.join(""));
  await writeProject(stage.projectsDir, "wheels", { "score.svg": score }, { duration_minutes: 60 });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

async function enter(port?: number): Promise<Page> {
  const page = await stage.enter("?project=wheels", port ? { port } : {});
  await page.waitForFunction(() => Reflect.get(globalThis, "_projectLoaded"));
  return page;
}

interface Seen {
  /** Ms of the machine's clock. */
  readonly at: number;
  /** By uid, the share of its round at which a moving wheel stands. */
  readonly wheels: Readonly<Record<string, number>>;
}

/** What a page shows after a frame. */
const look = (page: Page): Promise<Seen> =>
  page.evaluate(async () => {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const at = performance.timeOrigin + Number(Reflect.get(globalThis, "lastAnimationFrameTime"));
    const entries = Object.entries(Reflect.get(globalThis, "velmoraAnimRegistry")) as [
      string,
      { cfg: { _anim: { getPhase(): number } | null; _armState: string } },
    ][];
    const moving = entries.filter(([, { cfg }]) => cfg._anim && cfg._armState === "running");
    return { at, wheels: Object.fromEntries(moving.map(([uid, { cfg }]) => [uid, cfg._anim!.getPhase()])) };
  });

/** The most that any wheel of two pages is apart, in ms of its motion. */
function distance(a: Seen, b: Seen): number {
  const apart = (Object.keys(ROUNDS) as (keyof typeof ROUNDS)[]).map((uid) => {
    const [one, other] = [a.wheels[uid], b.wheels[uid]];
    if (one === undefined || other === undefined) return one === other ? 0 : Number.POSITIVE_INFINITY;
    const way = one - other - (a.at - b.at) / 1000 / ROUNDS[uid];
    return Math.abs(way - Math.round(way)) * ROUNDS[uid] * 1000;
  });
  return Math.max(...apart);
}

/** All show the same wheels turning, in the same places. */
async function expectOneMovement(pages: readonly Page[], wheels: readonly string[]): Promise<void> {
  await vi.waitFor(
    async () => {
      const [first, ...others] = await Promise.all(pages.map(look));
      expect(Object.keys(first!.wheels).sort()).toEqual([...wheels].sort());
      for (const other of others) expect(distance(first!, other)).toBeLessThan(FRAME_MS);
    },
    { timeout: 15_000, interval: 200 },
  );
}

const leads = (page: Page) =>
  page.evaluate(() => {
    const clients = Reflect.get(globalThis, "clients") as { name: string; leader?: boolean }[];
    return clients.find(({ leader }) => leader)?.name === Reflect.get(globalThis, "localClientName");
  });

test("three screens show one movement, whoever comes late, sleeps, leads or starts something", async () => {
  const cable = await stage.layCable();
  const first = await enter(cable.port);
  await vi.waitFor(async () => expect(await leads(first)).toBe(true), { timeout: 10_000 });
  await first.click("#toggle-button");
  await expectOneMovement([first], ["slow", "quick", "cued"]);

  const late = await enter();
  await expectOneMovement([first, late], ["slow", "quick", "cued"]);

  const third = await enter();
  await third.evaluate(() => {
    for (const end = performance.now() + 10_000; performance.now() < end; );
  });
  await expectOneMovement([first, late, third], ["slow", "quick", "cued"]);

  // Nobody could tell from the screens which of them leads; a hand on any of them is followed by all.
  const hit = (page: Page) =>
    page.evaluate(() => document.getElementById("held")!.dispatchEvent(new CustomEvent("velmora-hit")));
  await hit(late);
  await expectOneMovement([first, late, third], ["slow", "quick", "cued", "held"]);
  expect(await leads(late)).toBe(true);
  await hit(first);
  await expectOneMovement([first, late, third], ["slow", "quick", "cued"]);

  await hit(first);
  cable.hold();
  await vi.waitFor(async () => expect(await leads(first)).toBe(false), { timeout: 10_000 });
  await expectOneMovement([late, third], ["slow", "quick", "cued", "held"]);
  await hit(third);
  cable.mend();
  await expectOneMovement([first, late, third], ["slow", "quick", "cued"]);
});
