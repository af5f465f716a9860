/*
 * Follows one long session in which screens join, freeze, lose their connection and take over the
 * lead, and checks after each change that the same wheels turn in the same places. One wheel waits
 * for a hit, so hitting it from different pages shows whether an action reaches everybody. The
 * steps depend on each other: each hit switches the held wheel, and the expected list of wheels
 * follows from the hits before it.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { apart, watchMotion } from "../motion.ts";
import { AS_ONE_MS, closeBrowser, drawing, openStage, type Stage, writeProject } from "../stage.ts";

const wheel = (id: string, x: number, cue: string) =>
  `<rect id="${id}" data-velmora="rotate(${cue})" x="${x}" y="50" width="30" height="20"/>`;

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  // The cued wheel stands near the left edge, so the playhead meets it soon after the start. The
  // held one turns only after a hit.
  const wheels = [
    wheel("slow", 20, "dur:7"),
    wheel("steps", 60, "[0, 90, 200], dur:0.7"),
    wheel("cued", 2, "dur:5, trig:playhead"),
    wheel("held", 100, "dur:3, init:armed"),
  ];
  const score = drawing(3000, 200, wheels.join(""));
  await writeProject(stage.projectsDir, "wheels", { "score.svg": score }, { duration_minutes: 60 });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (port?: number): Promise<Page> => stage.enter("wheels", port ? { port } : {});

/** All show the same wheels turning, in the same places. */
async function expectOneMovement(pages: readonly Page[], wheels: readonly string[]): Promise<void> {
  await vi.waitFor(
    async () => {
      const [first, ...others] = await Promise.all(pages.map((page) => watchMotion(page, 1000)));
      // Names are checked on the first page, and the others are then measured against that page.
      expect(Object.keys(first!).sort()).toEqual([...wheels].sort());
      for (const other of others) expect(apart(first!, other)).toBeLessThan(AS_ONE_MS);
    },
    { timeout: 20_000, interval: 200 },
  );
}

const leads = (page: Page) =>
  page.evaluate(() => {
    // The leader is found by name in this page's own client list, so the answer is what the page
    // believes at that moment.
    const clients = Reflect.get(globalThis, "clients") as { name: string; leader?: boolean }[];
    return clients.find(({ leader }) => leader)?.name === Reflect.get(globalThis, "localClientName");
  });

const hit = (page: Page) =>
  page.evaluate(() => document.getElementById("held")!.dispatchEvent(new CustomEvent("velmora-hit")));
const waitToLead = (page: Page) =>
  vi.waitFor(async () => expect(await leads(page)).toBe(true), { timeout: 15_000 });

test("three screens show one movement, whoever comes late, sleeps, leads or starts something", async () => {
  const playing = ["slow", "steps", "cued"];
  // A screen that only shows the list of projects has come first, and leads nobody for long.
  const lobby = await stage.open("");
  await waitToLead(lobby);
  const cable = await stage.layCable();
  const first = await enter(cable.port);
  // The lobby has no wheels to lead, so the lead has to pass to the page that shows the score
  // before the motion is compared.
  await waitToLead(first);
  await first.click("#toggle-button");
  await expectOneMovement([first], playing);

  const late = await enter();
  await expectOneMovement([first, late], playing);
  // A finger on any screen is followed by all, and its page leads from then on.
  await hit(late);
  await expectOneMovement([first, late], [...playing, "held"]);
  await waitToLead(late);

  const third = await enter();
  await expectOneMovement([first, late, third], [...playing, "held"]);
  // An empty loop keeps the page's main thread busy for ten seconds. No frame, timer or message is
  // handled meanwhile, much as on a device that sleeps, and the page must catch up afterwards.
  await third.evaluate(() => {
    for (const end = performance.now() + 10_000; performance.now() < end; );
  });
  await expectOneMovement([first, late, third], [...playing, "held"]);

  await hit(first);
  await expectOneMovement([first, late, third], playing);
  await hit(first);
  // The first page must lead before its line is held, or the change of leader below would prove
  // nothing.
  await waitToLead(first);
  cable.hold();
  await vi.waitFor(async () => expect((await leads(third)) || (await leads(late))).toBe(true), {
    timeout: 15_000,
  });
  await expectOneMovement([late, third], [...playing, "held"]);
  // Stops the held wheel while the first page is out of reach and still has it turning. After the
  // mend that page must accept the stop, not bring its old state back to the others.
  await hit(third);
  cable.mend();
  await expectOneMovement([first, late, third], playing);
});
