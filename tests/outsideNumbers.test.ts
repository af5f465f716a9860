/*
 * Sends OSC numbers over UDP, as a controller would, and checks what comes out in the pages and in
 * the messages that the stage has heard. One test echoes these messages back and feeds in extreme
 * speeds, one lets pages arrive after the last message, and one compares what two screen sizes
 * send for the same shape.
 */
import { createSocket } from "node:dgram";
import { toBuffer } from "osc-min";
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

afterAll(closeBrowser);

const angleOn = (page: Page) =>
  page.evaluate(() => document.querySelector<SVGElement>(".velmora-anim-rotate")!.style.transform);

test("a controller that repeats what it hears falls silent, and no number from outside stops a wheel for good", async () => {
  const stage = await openStage();
  await writeProject(stage.projectsDir, "desk", {
    "score.svg": drawing(
      2000,
      400,
      `<rect id="wheel" data-velmora="rotate(dur:4, uid:wheel)" x="20" y="40" width="90" height="20"/>
       <rect data-velmora="oscOut(addr:/desk/level, v:follow(desk.level))" x="20" y="200" width="9" height="9"/>`,
    ),
  });
  const pages = [await stage.enter("desk"), await stage.enter("desk")];
  const controller = createSocket("udp4");
  const say = (address: string, value: number) =>
    controller.send(toBuffer({ address, args: [{ type: "float", value }] }), stage.oscIn, "127.0.0.1");

  // The score sends out on the same address that moves it, so an echo could go round forever. For
  // 1.5 s the loop below returns what it hears, and `repeated` sees to it that no message is
  // returned twice.
  say("/desk/level", 0.3);
  let repeated = 0;
  const ends = performance.now() + 1500;
  while (performance.now() < ends) {
    for (; repeated < stage.heard.length; repeated++)
      say("/desk/level", Number(stage.heard[repeated]!.args[0]));
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  // The value travels as a 32-bit float: 0.3 becomes about 0.30000001, so both sides are rounded
  // alike before they are compared. A single entry, with two pages open, also means that they did
  // not both send it.
  expect(stage.heard.map(({ address, args }) => [address, Math.fround(Number(args[0]))])).toEqual([
    ["/desk/level", Math.fround(0.3)],
  ]);

  // The usable speed comes last, so the wheel has to turn even after 1e38 and NaN have been sent
  // to it.
  for (const speed of [1e38, Number.NaN, 45]) {
    say("/velmora/wheel/rotspeed", speed);
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
  const before = await Promise.all(pages.map(angleOn));
  for (const [index, page] of pages.entries()) await expect.poll(() => angleOn(page)).not.toBe(before[index]);
  controller.close();
  await stage.close();
});

test("who comes late or reloads sees where the knobs stand", async () => {
  const stage = await openStage();
  const shape = `<rect id="sail" data-velmora="scale(sx:follow(/knob/1, 1, 3))" x="500" y="40" width="90" height="20"/>`;
  await writeProject(stage.projectsDir, "desk", { "score.svg": drawing(2000, 400, shape) });
  const widthOn = (page: Page) =>
    page.evaluate(() => document.querySelector("#sail")!.getBoundingClientRect().width);
  const controller = createSocket("udp4");
  const first = await stage.enter("desk");
  const before = await widthOn(first);
  controller.send(toBuffer({ address: "/knob/1", args: [1] }), stage.oscIn, "127.0.0.1");
  await expect.poll(() => widthOn(first)).toBeGreaterThan(before * 2.5);
  const wide = await widthOn(first);

  // The controller sends nothing after this point, so both pages must get the knob's place from
  // what was kept of the earlier message.
  const late = await stage.open("?project=desk");
  await first.reload();
  for (const page of [late, first])
    await expect.poll(() => widthOn(page), { timeout: 10_000 }).toBeCloseTo(wide, 0);
  controller.close();
  await stage.close();
});

test("a shape sounds as high outside from a phone held upright as from a laptop", async () => {
  const bead = `<circle id="bead" data-velmora="osc(addr:/bead, pitch:y)" cx="900" cy="330" r="20"/>`;
  const heights = [];
  for (const device of [{}, { width: 390, height: 844, isPhone: true }]) {
    // A new stage for each device makes `heard[0]` the first message of that device alone.
    const stage = await openStage();
    const score = { "score.svg": drawing(2000, 400, bead) };
    await writeProject(stage.projectsDir, "string", score, { duration_minutes: 0.1 });
    const page = await stage.enter("string", device);
    await page.click("#toggle-button");
    await expect.poll(() => stage.heard.length).toBeGreaterThan(0);
    heights.push(Number(stage.heard[0]!.args[1]));
    await stage.close();
  }
  expect(heights[1]).toBeCloseTo(heights[0]!, 2);
});
