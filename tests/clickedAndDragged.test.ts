/*
 * Checks that one press on a shape that can be both dragged and clicked does one thing only. Mouse
 * and finger are brought to the same form, a function that takes a path of places: a single place
 * is a click, several are a drag. Places are measured on the screen before and after, and clicks
 * are recognised by the addresses that the stage has heard. The second test drags on a page whose
 * connection is cut, and compares it with another page after the connection is back.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

/** What a hand can both click and drag, and what a click sends. */
const SHAPES = `
  <rect id="alone" data-velmora="drag() osc(addr:alone, click:1)" x="50" y="60" width="60" height="60"/>
  <g id="group" data-velmora="drag()"><rect x="200" y="60" width="100" height="60"/>
    <rect id="inside" data-velmora="osc(addr:inside, click:1)" x="210" y="70" width="60" height="40"/></g>
  <g id="outer" data-velmora="drag()"><rect x="400" y="60" width="100" height="60"/>
    <rect id="inner" data-velmora="drag()" x="410" y="70" width="60" height="40"/></g>
  <rect data-velmora="drag() notation(uid:tune, pitches:'A4')" x="400" y="250" width="150" height="60"/>
  <rect id="sound" data-velmora="drag() synth(freq:200, amp:0)" x="50" y="250" width="100" height="60"/>
  <rect id="wheel" data-velmora="drag() rotate(dur:1, trig:auto)" x="250" y="250" width="80" height="50"/>`;

/**
 * Measures in px of the window, with all transforms applied, so a drag shows in it however the
 * page carries it out. Of several matches, the first counts.
 */
const middleOf = (page: Page, selector: string) =>
  page.evaluate((name) => {
    const { x, y, width, height } = document.querySelector(name)!.getBoundingClientRect();
    return [x + width / 2, y + height / 2] as const;
  }, selector);

type Place = readonly [x: number, y: number];

/** Presses at the first place, goes through the others and lets go at the last. */
type Hand = (...places: readonly [Place, ...Place[]]) => Promise<void>;

/**
 * Goes to the first place before pressing, since a press happens wherever the mouse is.
 */
const mouseOn =
  ({ mouse }: Page): Hand =>
  async (first, ...others) => {
    await mouse.move(...first);
    await mouse.down();
    for (const place of others) await mouse.move(...place);
    await mouse.up();
  };

/**
 * Playwright's touchscreen can only tap, so a finger that moves is sent through a DevTools
 * session, which exists in Chromium alone.
 */
async function fingerOn(page: Page): Promise<Hand> {
  const input = await page.context().newCDPSession(page);
  // A touchEnd lists no points, as no finger is left on the screen.
  const send = (type: "touchStart" | "touchMove" | "touchEnd", place?: Place) =>
    input.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: place ? [{ x: place[0], y: place[1] }] : [],
    });
  return async (first, ...others) => {
    await send("touchStart", first);
    for (const place of others) await send("touchMove", place);
    await send("touchEnd");
  };
}

test.each(["mouse", "finger"])(
  "a %s clicks a shape without moving it, and drags it without a click",
  async (kind) => {
    const stage = await openStage();
    await writeProject(stage.projectsDir, "table", { "score.svg": drawing(3000, 700, SHAPES) });
    const page = await stage.open("?project=table", { isPhone: kind === "finger" });
    // Counting begins at 0, so this waits for a second overlay.
    await page.locator(".velmora-click-overlay").nth(1).waitFor();
    await page.waitForFunction(() => document.elementFromPoint(900, 300)?.closest("#scoreContainer"));
    const hand = kind === "finger" ? await fingerOn(page) : mouseOn(page);
    const heard = () => stage.heard.map(({ address }) => address);

    /** Takes the shape 80 px down in steps, and answers how far it has come. */
    const drag = async (shape: string): Promise<Place> => {
      const [x, y] = await middleOf(page, shape);
      await hand([x, y], [x + 5, y + 20], [x + 10, y + 50], [x + 20, y + 80]);
      const [toX, toY] = await middleOf(page, shape);
      return [Math.round(toX - x), Math.round(toY - y)];
    };

    const clicked = ["#alone", "#inside", ".notation-note"];
    const sent = ["alone", "inside", "notation/tune/note"].map((address) => `/velmora/${address}`);
    const places = () => Promise.all(clicked.map((shape) => middleOf(page, shape)));
    const before = await places();
    for (const place of before) await hand(place);
    await vi.waitFor(() => expect(heard()).toEqual(sent));
    // Compared without rounding: a click must not shift a shape by even a fraction of a pixel.
    expect(await places()).toEqual(before);

    // The shape's name stands on both sides so that a failure tells which one it was. "#inner"
    // lies in a group that can be dragged too, and [20, 80] shows that it was not moved twice, to
    // [40, 160].
    for (const shape of [...clicked, "#inner", "#sound", "#wheel"])
      expect([shape, await drag(shape)]).toEqual([shape, [20, 80]]);
    // What turns goes on doing so where it was put.
    const rest = await middleOf(page, "#wheel");
    for (let look = 0; look < 5; look++) {
      await page.waitForTimeout(90);
      const [x, y] = await middleOf(page, "#wheel");
      expect(Math.hypot(x - rest[0], y - rest[1])).toBeLessThan(1);
    }
    await hand(await middleOf(page, "#alone"));
    // The whole list is compared: three first clicks, this one, and nothing from the six drags
    // between them.
    await vi.waitFor(() => expect(heard()).toEqual([...sent, sent[0]]));
    await stage.close();
  },
);

test("what is dragged while the line is down is there on all screens once it is up again", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "table", { "score.svg": drawing(3000, 700, SHAPES) });
  const cable = await stage.layCable();
  const enter = async (port?: number) => {
    const page = await stage.open("?project=table", port === undefined ? {} : { port });
    await page.waitForFunction(() => document.elementFromPoint(900, 300)?.closest("#scoreContainer"));
    return page;
  };
  // Only the tablet goes through the cable, so cutting it leaves the laptop connected.
  const [tablet, laptop] = [await enter(cable.port), await enter()];
  cable.cut();
  const drag = async (shape: string) => {
    const [x, y] = await middleOf(tablet, shape);
    await mouseOn(tablet)([x, y], [x + 50, y + 200]);
    const place = await middleOf(tablet, shape);
    // The shape has to follow the hand on the tablet's own screen even without a connection.
    expect(place[1]).toBeGreaterThan(y + 100);
    return place;
  };
  // The browser takes a while to see that the line is dead.
  const early = await drag("#sound");
  // The options are the third argument, so the unused second one has to be given as undefined.
  await tablet.waitForFunction("socket?.readyState !== WebSocket.OPEN", undefined, { timeout: 20_000 });
  // One shape is dragged before the page has noticed the cut and one after, as changes could get
  // lost in either state.
  const places = [early, await drag("#alone")];
  const seenOn = (page: Page) => Promise.all(["#sound", "#alone"].map((shape) => middleOf(page, shape)));
  cable.mend();
  await vi.waitFor(async () => expect(await seenOn(laptop)).toEqual(places), { timeout: 20_000 });
  // Reconnecting must not put the tablet's shapes back to where the server last had them.
  expect(await seenOn(tablet)).toEqual(places);
  await stage.close();
});
