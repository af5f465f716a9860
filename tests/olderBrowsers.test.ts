/*
 * Plays a demo score in a browser stripped of newer built-ins, then breaks RegExp as well and
 * expects a notice in place of the score. Init scripts pile up on the one page, so the second part
 * still lacks what the first took away.
 */
import { afterAll, expect, test } from "vitest";
import { closeBrowser, openStage } from "./stage.ts";

afterAll(closeBrowser);

/** Takes away what the browser has, before any script of the page runs. */
const CHROME_109 = `for (const name of ["toSorted", "toReversed", "toSpliced", "with"]) delete Array.prototype[name];`;
const SAFARI_16_4 = `delete Element.prototype.checkVisibility;`;
const SAFARI_15 = `window.RegExp = () => { throw new SyntaxError("Invalid regular expression: invalid group specifier name"); };`;

test("the score plays in the oldest browsers, and one that is older still says so", async () => {
  const stage = await openStage();
  const page = await stage.open("?project=demo-pulse");
  // Init scripts run from the next navigation on, so without the reload below the page would keep
  // its built-ins.
  await page.addInitScript(CHROME_109 + SAFARI_16_4);
  const failures: Error[] = [];
  page.on("pageerror", (error) => failures.push(error));
  await page.reload();
  await page.waitForFunction("window._projectLoaded");
  // Keys ask whether the start screen is in sight.
  await page.keyboard.press(" ");
  await page.waitForFunction("window.playheadX > 50");
  expect(failures).toEqual([]);

  await page.evaluate(() => localStorage.setItem("velmora-dark-mode", "true"));
  await page.addInitScript(SAFARI_15);
  await page.reload({ waitUntil: "commit" });
  await expect.poll(() => page.innerText("body")).toContain("too old");
  const told = await page.screenshot();
  // With the sentence gone, an unchanged picture would mean that it had been written in the colour
  // of its ground.
  await page.evaluate(() => document.querySelector("p")!.remove());
  expect(told, "the sentence can be read on a dark stage").not.toEqual(await page.screenshot());
  await stage.close();
});
