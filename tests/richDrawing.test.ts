/*
 * Checks that a drawing with thousands of shapes, which the page shows as pictures, looks the same
 * as the shapes themselves and turns back into them when an attribute changes. Screenshots of the
 * same part of the window are taken in both states and compared inside the browser. The class
 * shows-pictures tells which state the page is in: it has to go at once with a change and to come
 * back by itself.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** Enough shapes to be shown as pictures, with all that one has to get right there. */
const SHAPES = Array.from({ length: 4000 }, (_, index) => {
  // 400 columns in ten rows span the 4000 by 200 page: index 401 stands at x 10, y 20 before it is
  // rotated. Shapes are wider than their distance of 10, so neighbours overlap and the order of
  // painting counts.
  const place = `x="${(index % 400) * 10}" y="${Math.floor(index / 400) * 20}" width="13.3" height="15"`;
  return `<rect ${place} fill="hsl(${index * 7},50%,50%)" transform="rotate(${index % 5})"/>`;
}).join("");
const RICH = `<style>.line{fill:none;stroke:url(#ink);stroke-width:3}</style>
  <defs><linearGradient id="ink"><stop stop-color="red"/><stop offset="1" stop-color="blue"/></linearGradient>
  <filter id="shadow"><feDropShadow dx="3" dy="3" stdDeviation="2"/></filter></defs>
  <image href="photo.svg" width="300" height="150"/><g id="music">${SHAPES}</g>
  <g filter="url(#shadow)"><path class="line" d="M0,90 q200,90 400,0 t400,0 t400,0"/></g>
  <rect style="mix-blend-mode:multiply" x="100" width="300" height="200" fill="gold"/>
  <circle id="lamp" cx="150" cy="50" r="20" fill="lime"/><text x="300" y="60">quietly</text>
  <rect data-velmora="osc(addr:a)" x="500" y="60" width="30" height="30"/>`;

async function enterRich(): Promise<Page> {
  // The photo is a file of its own beside the score, as the image in the drawing refers to it by
  // name.
  const photo = drawing(300, 150, `<rect width="300" height="150" fill="navy"/>`);
  const score = drawing(4000, 200, RICH).replace("<svg", '<svg style="background:#dfe"');
  const files = { "score.svg": score, "photo.svg": photo };
  await writeProject(stage.projectsDir, "rich", files);
  const page = await stage.enter("rich");
  return page;
}

const showsPictures = (page: Page) => page.locator(".shows-pictures").count();

/** Right of the playhead, without the bars. */
const look = (page: Page) => page.screenshot({ clip: { x: 620, y: 50, width: 580, height: 500 } });

/** Pixels in which two screenshots differ by more than the rounding of a soft edge. */
async function countChanges(page: Page, shots: readonly Buffer[]): Promise<number> {
  // The screenshots travel as data addresses, since the comparison runs in the page, where the
  // browser can decode them.
  const addresses = shots.map((shot) => `data:image/png;base64,${shot.toString("base64")}`);
  return page.evaluate(async (addresses) => {
    const [one, other] = await Promise.all(
      addresses.map(async (address) => {
        const image = new Image();
        image.src = address;
        await image.decode();
        const canvas = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
        canvas.drawImage(image, 0, 0);
        return canvas.getImageData(0, 0, image.width, image.height).data;
      }),
    );
    // Colour values are compared, four to a pixel. From lime to black just the green one changes,
    // so each pixel of the lamp counts once.
    return one!.filter((value, index) => Math.abs(value - other![index]!) > 50).length;
  }, addresses);
}

test("a rich drawing looks the same as pictures, and is itself again as soon as something changes in it", async () => {
  const page = await enterRich();
  await page.waitForSelector(".shows-pictures", { state: "attached" });
  const asPictures = await look(page);

  // Fingers and scripts find each shape where it is drawn.
  const pressed = await page.evaluate(() => {
    const { x, y, width, height } = document.getElementById("lamp")!.getBoundingClientRect();
    return document.elementFromPoint(x + width / 2, y + height / 2)?.id;
  });
  expect(pressed).toBe("lamp");

  await page.evaluate(() => document.getElementById("lamp")!.setAttribute("fill", "black"));
  // Read without waiting: the pictures must be gone as soon as the attribute is set.
  expect(await showsPictures(page)).toBe(0);
  const asShapes = await look(page);
  // The 200 units of the page's height take 700 px, so the radius of 20 becomes 70 px and the area
  // about 15,394 pixels. The count may be off by less than 2 percent, some 300 pixels.
  const lamp = Math.PI * (20 * (700 / 200)) ** 2;
  expect(Math.abs((await countChanges(page, [asPictures, asShapes])) / lamp - 1)).toBeLessThan(0.02);
  await page.waitForSelector(".shows-pictures", { state: "attached" });
  expect(await countChanges(page, [asShapes, await look(page)])).toBeLessThan(10);

  // Pictures also come back when a shape has changed that lies under a blended one.
  await page.evaluate(() =>
    document.querySelector("#music rect:nth-child(20)")!.setAttribute("fill", "black"),
  );
  expect(await showsPictures(page)).toBe(0);
  await page.waitForSelector(".shows-pictures", { state: "attached" });
});
