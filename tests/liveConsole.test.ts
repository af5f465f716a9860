/*
 * Tries the panel for live code with several people, some of whom have the score before them and
 * some only the panel. Lines are typed with real keys, and the tests look at the effect on another
 * page, at the writer's own log and at what outside software receives. The stage and its project,
 * a turning wheel, are shared by the tests.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { closeBrowser, drawing, isReady, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
  const score = drawing(2000, 400, `<rect data-velmora="rotate(dur:4, uid:wheel)" width="90" height="90"/>`);
  await writeProject(stage.projectsDir, "Tide", { "score.svg": score }, { duration_minutes: 1 });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

const log = (page: Page) => page.locator("#livecode-panel .livecode-output");

/**
 * A window with the score opens the panel by a key once it is ready, whereas a path such as
 * "&view=live" shows it at once. Either way the field has the focus before the page is returned,
 * so that callers can type without clicking.
 */
async function open(name: string, path: string, port?: number): Promise<Page> {
  const page = await stage.open(`?project=Tide&role=${name}${path}`, port ? { port } : {});
  if (path === "") {
    await isReady(page);
    await page.keyboard.press("l");
  }
  await page.locator("#livecode-panel textarea:focus").waitFor();
  return page;
}

test("a line from a window without a score turns the wheel on all others, who see it being written", async () => {
  const ada = await open("Ada", "");
  const cable = await stage.layCable();
  const eve = await open("Eve", "&view=live", cable.port);
  await eve.keyboard.type("wheel > rotate(dur:1)");
  // Eve has not sent her line yet. Ada has to see it in Eve's tab while it is still being written.
  await ada.getByRole("tab", { name: "Eve" }).click();
  await expect
    .poll(() => ada.locator("textarea.livecode-readonly").inputValue())
    .toBe("wheel > rotate(dur:1)");
  await eve.keyboard.press("Control+Enter");
  // The score gives the wheel 4 seconds for a turn, so a 1 on Ada's page can only come from Eve's
  // line.
  await expect.poll(() => ada.evaluate("velmoraAnimRegistry.wheel.cfg.dur")).toBe(1);
  await expect.poll(() => log(eve).textContent()).toContain("wheel > rotate(dur:1)");

  // For a while, nobody knows of the cut.
  cable.cut();
  // Sent into a connection that is cut but still counts as open. This line cannot be refused at
  // once, and is the one reported as "may be lost" after the mending.
  await eve.keyboard.press("Control+Enter");
  // 1 is the state of an open socket. Only when the page has noticed the cut does the next attempt
  // say "not sent".
  await expect.poll(() => eve.evaluate("socket?.readyState"), { timeout: 15_000 }).not.toBe(1);
  await eve.keyboard.press("Control+Enter");
  await expect.poll(() => log(eve).textContent()).toContain("not sent");
  cable.mend();
  await expect.poll(() => log(eve).textContent()).toContain("may be lost");
});

test("outside software hears a typed note once, from whatever window", async () => {
  const ada = await open("Ada", "");
  const ben = await open("Ben", "");
  const eve = await open("Eve", "&view=live");
  for (const [name, page] of Object.entries({ ada, ben, eve })) {
    await page.keyboard.type(`osc(addr:${name})`);
    await page.keyboard.press("Control+Enter");
  }
  // The wheel of the score also sends messages of its own, which would upset the count.
  const heard = () =>
    stage.heard.map(({ address }) => address).filter((address) => !address.includes("wheel"));
  await expect.poll(heard).toHaveLength(3);
  // A copy would come before this one.
  await ben.keyboard.press("Control+Enter");
  // The full list is compared in order: a late copy of an earlier note would stand in fourth place
  // and push Ben's second one back.
  await expect.poll(heard).toEqual(["ada", "ben", "eve", "ben"].map((name) => `/velmora/${name}`));
});
