import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** As Inkscape saves it. */
const SCORE = `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!-- Created with Inkscape (http://www.inkscape.org/) -->
<svg
   width="2000mm"
   height="200mm"
   viewBox="0 0 2000 200"
   id="svg5"
   xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape"
   xmlns="http://www.w3.org/2000/svg">
  <g
     inkscape:label="Ebene 1"
     inkscape:groupmode="layer"
     id="layer1">
    <rect
       style="fill:none;stroke:#a00"
       id="rect1"
       width="60"
       height="40"
       x="20"
       y="30"
       data-velmora="osc(addr:bell)" />
    <text
       xml:space="preserve"
       id="text2"
       x="20"
       y="120">Vor &amp; zurück</text>
    <g
       id="g3"
       data-velmora="propagate(osc(addr:drop, pitch:\${1}), irnd(60,60))">
      <circle
         id="c4"
         cx="110"
         cy="100"
         r="10" />
      <circle
         id="c5"
         cx="140"
         cy="100"
         r="10" />
    </g>
    <circle
       id="osc(addr:old)"
       cx="120"
       cy="50"
       r="10" />
  </g>
</svg>
`;

const RAIN = `propagate(osc(addr:rain, pitch:\${1}), irnd(62,62))`;

const savedScore = () => readFile(join(stage.projectsDir, "piece/score.svg"), "utf8");
const field = "#dsl-inspector textarea";
const say = (page: Page, text: string) => page.locator("#dsl-inspector-message", { hasText: text }).waitFor();

async function enter(): Promise<Page> {
  const page = await stage.enter("?project=piece");
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
}

async function choose(page: Page, id: string): Promise<void> {
  const box = await page.locator(`[id="${id}"]`).boundingBox();
  if (!box) throw new Error(`${id} is not on the screen`);
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
}

async function write(page: Page, id: string, cue: string): Promise<void> {
  await choose(page, id);
  await page.fill(field, cue);
  await page.click("#dsl-inspector .button--primary");
  await say(page, "Saved");
}

test("a composer's cues come into the file and to every screen, while the room plays on", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE }, { duration_minutes: 5 });
  const [composer, player] = [await enter(), await enter()];
  for (const page of [composer, player]) await page.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await player.click("#toggle-button");
  await composer.keyboard.press("i");

  await write(composer, "rect1", 'osc(addr:gong, say:"a & b")');
  // A group is edited by its template, wherever it is pressed.
  await write(composer, "c5", RAIN);
  await write(composer, "osc(addr:old)", "osc(addr:new)");

  const cues = /\s+(?:data-velmora|id)="[^"]*\([^"]*"/g;
  const saved = await savedScore();
  expect(saved.replaceAll(cues, "")).toBe(SCORE.replaceAll(cues, ""));
  expect(saved.match(cues)?.map((cue) => cue.trim())).toEqual([
    'data-velmora="osc(addr:gong, say:&quot;a &amp; b&quot;)"',
    `data-velmora="${RAIN}"`,
    'id="osc(addr:new)"',
  ]);
  for (const page of [composer, player]) {
    await page.waitForSelector('#c4[data-velmora*="addr:rain, pitch:62"]');
    await page.waitForSelector('#rect1[data-velmora*="gong"]');
    await page.waitForSelector('[id="osc(addr:new)"]');
    expect(
      await page.evaluate(() => [Reflect.get(globalThis, "stayed"), Reflect.get(globalThis, "isPlaying")]),
    ).toEqual([true, true]);
  }
});

test("neither a cut line nor another composer costs a text", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": SCORE });
  const [one, other] = [await enter(), await enter()];
  for (const page of [one, other]) await page.keyboard.press("i");
  await choose(one, "rect1");
  await one.fill(field, "osc(addr:mine)");

  await write(other, "rect1", "osc(addr:theirs)");
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Somebody has changed this cue to “osc(addr:theirs)”");
  expect(await savedScore()).toContain("osc(addr:theirs)");
  expect(await one.inputValue(field)).toBe("osc(addr:mine)");

  await one.context().setOffline(true);
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Not saved: The server does not answer.");
  await one.context().setOffline(false);
  await one.reload();
  await one.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  await one.keyboard.press("i");
  await choose(one, "rect1");
  expect(await one.inputValue(field)).toBe("osc(addr:mine)");
  await one.click("#dsl-inspector .button--primary");
  await say(one, "Saved");
  expect(await savedScore()).toContain("osc(addr:mine)");
});

test("a sound's extent that is dragged stands in its cue, and its line in the file", async () => {
  const sound = `<rect id="sound" data-velmora="audio(src:a.wav, extent:100)" x="20" y="50" width="50" height="40"/>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": drawing(2000, 200, sound) });
  const [composer, player] = [await enter(), await enter()];
  await player.evaluate(() => Reflect.set(globalThis, "stayed", true));
  await composer.keyboard.press("i");
  await composer.waitForSelector("#dsl-inspector-bar");
  const end = await composer.locator(".dsl-extent-hit").boundingBox();
  if (!end) throw new Error("The extent has no end on the screen");
  const [x, y] = [end.x + end.width / 2, end.y + end.height / 2];
  await composer.mouse.move(x, y);
  await composer.mouse.down();
  // At 3.5 px for a unit of the drawing.
  await composer.mouse.move(x + 70, y, { steps: 4 });
  await composer.mouse.up();
  await say(composer, "Saved");
  await expect.poll(savedScore).toMatch(/<g [^>]*data-extent-for="sound".*<rect id="sound" .*extent:120\)"/s);
  await player.waitForSelector('#sound[data-velmora*="extent:120"]');
  expect(await player.evaluate(() => Reflect.get(globalThis, "stayed"))).toBe(true);
});
