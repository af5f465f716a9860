/*
 * Checks that touches and clicks on turning shapes act on all open screens, and that a turning
 * shape hands its rotation to the waves of its tone but not to its extent line. A fresh stage with
 * three rotating shapes is set up for each test, and pages join it as tablet or phone. The tests
 * act on one page, then read the animation registry inside the pages and retry until they agree.
 * Each step waits for that agreement, because the next touch or click builds on the state reached.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
  // The wheel starts armed and answers to its label, while sail and fan have no animation until
  // they are clicked.
  const wheel = `<rect data-velmora="rotate(uid:wheel, dur:10, init:armed)" x="5" y="80" width="30" height="30"/>
    <rect id="sail" data-velmora="rotate(uid:sail, dur:10, trig:click)" x="5" y="30" width="30" height="20"/>
    <rect id="fan" data-velmora="rotate(uid:fan, dur:10, trig:click)" x="5" y="120" width="30" height="20"/>`;
  await writeProject(stage.projectsDir, "wheel", { "score.svg": drawing(4000, 200, wheel) });
});
afterEach(() => stage.close());
afterAll(closeBrowser);

async function enter(width: number, height: number, isPhone: boolean): Promise<Page> {
  const page = await stage.open("?project=wheel", { width, height, isPhone });
  await page.locator(".velmora-hit").waitFor();
  return page;
}

const stateOn = (page: Page) =>
  page.evaluate(() => Reflect.get(globalThis, "velmoraAnimRegistry").wheel.cfg._armState as string);

/** Puts a finger where the label is now, and lifts it when the wheel has carried the label away. */
async function hold(page: Page, ms: number): Promise<void> {
  // Raw touch events are sent because start and end must be separate, with a chosen time between
  // them. The label's place is read once, so the finger stays where it came down while the wheel
  // turns on beneath it. The end event has an empty list, as no finger is left on the screen.
  const input = await page.context().newCDPSession(page);
  const { x, y, width, height } = (await page.locator(".velmora-hit").boundingBox())!;
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await input.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  await page.waitForTimeout(ms);
  await input.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

test("fingers on a tablet and a phone start and stop one wheel for everybody, also while it turns", async () => {
  const [tablet, phone] = [await enter(1024, 768, true), await enter(390, 844, true)];
  // Both pages are read again on each try, and one page in another state fails the try. Without
  // this wait a second touch could reach a wheel that has not yet changed, and switch it the wrong
  // way.
  const everywhere = (state: string) =>
    vi.waitFor(async () => expect(await Promise.all([tablet, phone].map(stateOn))).toEqual([state, state]), {
      timeout: 5000,
    });
  await everywhere("armed");
  await hold(tablet, 0);
  await everywhere("running");
  // A full second on a wheel that already turns: the touch has to count as a press on the label
  // even though the label has moved on by the time the finger lifts.
  await hold(phone, 1000);
  await everywhere("paused");
  await hold(tablet, 0);
  await everywhere("running");
});

test("what waits for a click starts on all screens, whoever clicks", async () => {
  const tablet = await enter(1024, 768, true);
  // From then on the others follow this one.
  await tablet.waitForFunction("clients?.some(({ leader }) => leader)");
  const phone = await enter(390, 844, true);
  const isTurning = (page: Page) =>
    page.evaluate(() => Reflect.get(globalThis, "velmoraAnimRegistry").sail.cfg._anim !== null);
  await phone.locator("#sail").tap();
  await vi.waitFor(
    async () => expect(await Promise.all([tablet, phone].map(isTurning))).toEqual([true, true]),
    { timeout: 2000 },
  );

  // The next one who clicks sends nobody back to the beginning.
  const runOf = () =>
    tablet.evaluateHandle(() => Reflect.get(globalThis, "velmoraAnimRegistry").sail.cfg._anim);
  // Keeps a handle to the animation object itself, not a copy, so that identity can be tested
  // later.
  const run = await runOf();
  await tablet.locator("#sail").dispatchEvent("pointerdown", { button: 0 });
  await tablet.locator("#sail").dispatchEvent("pointerup", { button: 0 });
  // Both handles go back into the page they came from, where === compares the objects. A restart
  // that made a new animation would give false, even if it looked the same.
  expect(await tablet.evaluate(([before, after]) => before === after, [run, await runOf()])).toBe(true);
});

test("what two performers click at the same moment starts on both screens, and again after a rewind", async () => {
  const [tablet, phone] = [await enter(1024, 768, true), await enter(390, 844, true)];
  await tablet.waitForFunction("clients?.some(({ leader }) => leader)");
  // Events are dispatched straight to the shape, without Playwright's wait for an element to hold
  // still, which a turning shape might never satisfy.
  const click = async (page: Page, shape: string) => {
    await page.locator(shape).dispatchEvent("pointerdown", { button: 0 });
    await page.locator(shape).dispatchEvent("pointerup", { button: 0 });
  };
  const areTurning = (page: Page) =>
    page.evaluate(() =>
      ["sail", "fan"].map((uid) => Reflect.get(globalThis, "velmoraAnimRegistry")[uid].cfg._anim !== null),
    );
  // Two pages with two shapes each flatten to four answers, all of which must match. A click that
  // reached only its own screen leaves some of them false.
  const everywhere = (isTurning: boolean) =>
    vi.waitFor(
      async () =>
        expect((await Promise.all([tablet, phone].map(areTurning))).flat()).toEqual(Array(4).fill(isTurning)),
      { timeout: 5000 },
    );
  const clickBoth = () => Promise.all([click(tablet, "#sail"), click(phone, "#fan")]);
  await clickBoth();
  await everywhere(true);
  await tablet.evaluate("rewindToStart()");
  // The rewind must have cleared the animations on both pages before the second clicks. Otherwise
  // the last check for turning could pass on what was left from the first round.
  await everywhere(false);
  await clickBoth();
  await everywhere(true);
  await tablet.evaluate("rewindToStart()");
  await everywhere(false);
});

test("a shape that turns takes its tone's waves along, and sweeps no line over the score", async () => {
  const tone = "synth(freq:440, dur:1, extent:200) rotate(uid:wheel, dur:20)";
  const shape = `<rect data-velmora="${tone}" x="100" y="80" width="60" height="60"/>`;
  await writeProject(stage.projectsDir, "tones", { "score.svg": drawing(4000, 200, shape) });
  const page = await stage.open("?project=tones");
  // Waits until the wheel has visibly moved, since waves read at the very start would have almost
  // no slope to show.
  await page.waitForFunction(
    "window._projectLoaded && velmoraAnimRegistry.wheel.cfg._anim?.getPhase() > 0.03",
  );
  const slopeOf = (line: string) =>
    page.locator(line).evaluate((each) => {
      // For a rotation, b is the sine and d the cosine, both times the same scale, so the scale
      // drops out of atan2. At 30 degrees and scale 2, b is 1 and d is 1.73, which gives 0.52
      // radians. Without a matrix the defaults give 0.
      const { b = 0, d = 1 } = (each as SVGGraphicsElement).getScreenCTM() ?? {};
      return Math.abs(Math.atan2(b, d));
    });
  expect(await slopeOf(".velmora-scope polyline")).toBeGreaterThan(0.1);
  expect(await slopeOf(".dsl-extent-line line:first-child")).toBe(0);
});
