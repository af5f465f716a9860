import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
  const pad = (uid: string, x: number) =>
    `<rect data-velmora="controlXY(uid:${uid}, touchpt:${uid}-point)" x="${x}" y="50" width="200" height="200"/>
     <circle id="${uid}-point" r="10" fill="red"/>`;
  await writeProject(stage.projectsDir, "Tide", {
    "score.svg": drawing(2000, 400, pad("wind", 600)),
    "pages/sea.svg": drawing(400, 300, pad("tide", 0)),
  });
});
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

const windOn = (page: Page) => page.evaluate("_controlXYPads.wind?.captureState()['wind-point']");

test("a window of pads has those of the score and of its pages, and moves everybody's", async () => {
  const ada = await stage.enter("?project=Tide");
  await ada.waitForFunction("window._projectLoaded");
  const pads = await stage.enter("?project=Tide&view=controlxy");
  await expect.poll(() => pads.evaluate("Object.keys(_controlXYPads)")).toEqual(["wind", "tide"]);
  const { x, y, width, height } = (await pads.locator("#wind-point").boundingBox())!;
  await pads.mouse.move(x + width / 2, y + height / 2);
  await pads.mouse.down();
  await pads.mouse.move(0, 0, { steps: 3 });
  await pads.mouse.up();
  await expect.poll(() => windOn(ada)).toEqual({ x: 0, y: 1 });
});
