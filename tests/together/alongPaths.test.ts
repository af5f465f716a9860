/*
 * Checks that objects moving along paths, and a fader dragged along one, stand in the same place
 * on all screens. Each test gets a new stage with one project: three objects that move by
 * themselves and one that waits for touch. Motion is compared by watching the pages for a second,
 * the fader by reading its captured state and the messages the stage has heard.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { apart, watchMotion } from "../motion.ts";
import { AS_ONE_MS, closeBrowser, drawing, openStage, type Stage, writeProject } from "../stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  const dot = (cue: string) => `<circle r="5" data-velmora="o2p(${cue})"/>`;
  const score = drawing(
    3000,
    200,
    `<path id="river" d="M20 100q20 80 40 0t40 0t40 0"/><path id="lake" d="M20 40a50 30 0 1 1 0 1z"/>
    ${dot("path:river, dur:7, start:0.3, uid:fish")}${dot("path:river, dur:6, mode:alternate, uid:ferry")}
    ${dot("path:lake, dur:[1, 3, 2], at:[0.5], uid:swan")}
    <circle id="vol" r="9" data-velmora="o2p(path:river, trig:touch, group:mix, uid:vol, osc:true)"/>`,
  );
  await writeProject(stage.projectsDir, "water", { "score.svg": score }, { duration_minutes: 60 });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const enter = (port?: number): Promise<Page> => stage.enter("water", port ? { port } : {});

test("objects on paths are in one place on all screens, whoever comes late", async () => {
  const pages = [await enter(), await enter()];
  await pages[0]!.waitForTimeout(2000);
  pages.push(await enter());
  await vi.waitFor(
    async () => {
      const [first, ...others] = await Promise.all(pages.map((page) => watchMotion(page, 1000)));
      // The fader is not in this list, because it moves only when it is set.
      expect(Object.keys(first!).sort()).toEqual(["ferry", "fish", "swan"]);
      for (const other of others) expect(apart(first!, other)).toBeLessThan(AS_ONE_MS);
    },
    { timeout: 20_000, interval: 200 },
  );
});

const move = (page: Page, t: number) => page.evaluate(`_o2pTouchGroups.mix.setPosition("vol", ${t})`);
const expectAt = (page: Page, t: number) =>
  vi.waitFor(
    async () => expect(await page.evaluate("_o2pTouchGroups.mix.captureState()")).toEqual({ vol: { t } }),
    {
      timeout: 10_000,
    },
  );

test("a fader stands alike on all screens, after a lost connection as well, and outside software hears where it rests", async () => {
  const cable = await stage.layCable();
  const [tablet, laptop] = [await enter(cable.port), await enter()];
  // Three moves follow each other without a pause, and the last one has to win on the other
  // screen.
  for (const t of [0.1, 0.2, 0.3]) await move(tablet, t);
  await expectAt(laptop, 0.3);
  const sent = () =>
    stage.heard.filter(({ address }) => address === "/velmora/o2p/vol").map(({ args }) => args[0]);
  await vi.waitFor(() => expect(sent().at(-1)).toBeCloseTo(0.3));
  // This page opens after the moves, so it must be told where the fader rests.
  await expectAt(await enter(), 0.3);

  cable.cut();
  // The tablet has to notice the loss first, so that 0.6 is set while its socket is not open. The
  // laptop can then learn of it only after the mend, and the tablet must not fall back to 0.3.
  await tablet.waitForFunction("socket?.readyState !== WebSocket.OPEN", undefined, { timeout: 20_000 });
  await move(tablet, 0.6);
  cable.mend();
  await expectAt(laptop, 0.6);
  await expectAt(tablet, 0.6);
});
