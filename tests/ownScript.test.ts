/*
 * Checks how a score's own script lives beside the page's program. The first three tests control
 * when and whether a confetti library arrives, by holding, refusing or replacing it, and count
 * script elements to see how often it was asked for. The last two compare object identities, to
 * show that an early import shares the page's module and that a changed address does not start a
 * second program.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, openStage, type Stage } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

const DEMO = "?project=demo-external-js";
const LIBRARY = "**/lib/confetti.min.js";

/** The page of the demo, once its own script has come. `prepare` is called before the page is opened. */
async function enter(prepare?: (page: Page) => Promise<unknown>): Promise<Page> {
  // Wide enough to show the sun.
  const page = await stage.open("", { width: 2200 });
  // Routes and init scripts act only on later loads, so they must be in place before the demo is
  // opened.
  await prepare?.(page);
  await page.goto(`${stage.address}${DEMO}`);
  await page.waitForFunction("_projectLoaded && velmoraExtensions.get('confetti.onClick')");
  return page;
}

const scripts = (page: Page) => page.locator("script[src$='confetti.min.js']").count();

test("a click on the sun waits for the library of the score's script, and throws confetti once", async () => {
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  const page = await enter((page) => page.route(LIBRARY, (route) => held.then(() => route.continue())));
  await page.click("#sun");
  expect(await page.locator("body > canvas").count()).toBe(0);
  letGo();
  await page.waitForSelector("body > canvas", { state: "attached" });
  // The click came while the library was under way; a second element would mean that it had asked
  // again.
  expect(await scripts(page)).toBe(1);
});

test("without its library the score goes on, and the next click asks for it again", async () => {
  const warnings: string[] = [];
  const page = await enter(async (page) => {
    page.on("console", (message) => message.type() === "warning" && warnings.push(message.text()));
    await page.route(LIBRARY, (route) => route.abort());
  });
  await expect.poll(() => warnings).toContain("[ext:confetti] CDN load failed");
  // Lifted so that the next request gets through. The failed element stays in the page, which
  // makes two in the end.
  await page.unroute(LIBRARY);
  await page.click("#sun");
  await page.waitForSelector("body > canvas", { state: "attached" });
  expect(await scripts(page)).toBe(2);
});

test("each burst has one of four sets of colours, from a library that is there already", async () => {
  const page = await enter((page) =>
    page.addInitScript("window.bursts = []; window.confetti = (burst) => window.bursts.push(burst)"),
  );
  // If the four sets are equally likely, 200 bursts miss one of them less than once in 10^20 runs,
  // so the exact list below is no gamble.
  const bursts = await page.evaluate<{ colors: string[] }[]>(`(async () => {
    const { onClick } = velmoraExtensions.list()["demo-external-js"].confetti;
    for (let count = 0; count < 200; count++) await onClick({});
    return bursts;
  })()`);
  expect(bursts[0]).toMatchObject({ particleCount: 120, spread: 80, origin: { y: 0.6 } });
  expect([...new Set(bursts.map(({ colors }) => colors.join()))].sort()).toEqual([
    "#10ac84,#ee5a24,#0abde3",
    "#5f27cd,#00d2d3,#ff9f43",
    "#ff6b6b,#feca57,#48dbfb",
    "#ff9ff3,#feca57,#54a0ff",
  ]);
  expect(await scripts(page)).toBe(0);
});

test("what a script imports before the page's program has begun belongs to the page as well", async () => {
  const page = await stage.open("about.txt");
  const early = `<script type="module">import * as bus from "/client/paramBus.js"; globalThis.early = bus.velmoraParamBus</script>`;
  await page.route(stage.address, async (route) => {
    const response = await route.fetch();
    // Modules run in document order, so this one, put at the very start of the head, comes before
    // those of the page.
    const body = (await response.text()).replace("<head>", `<head>${early}`);
    await route.fulfill({ response, body });
  });
  await page.goto(stage.address);
  await page.waitForFunction("globalThis.early && globalThis.startPlayback");
  // Two copies of the module would be two objects, and what a script sets on one would not reach
  // the other.
  expect(await page.evaluate("early === velmoraParamBus")).toBe(true);
});

test("after an update of the server, no script starts the new program in an open page", async () => {
  const page = await stage.open("");
  await page.waitForFunction("globalThis.startPlayback");
  // Another query makes another module for the browser, so the import really evaluates the program
  // anew. `String` turns its refusal into text; had it succeeded, a module object would come back
  // and fail the comparison.
  const outcome = await page.evaluate(`(async () => {
    const running = startPlayback;
    const { src } = document.querySelector("script[type=module]");
    const error = await import(src + "?updated").catch(String);
    return { error, isSame: running === startPlayback };
  })()`);
  expect(outcome).toEqual({ error: expect.stringContaining("reload the page"), isSame: true });
});
