import { afterAll, expect, test } from "vitest";
import { closeBrowser, openStage } from "./stage.ts";

afterAll(closeBrowser);

test("a page that was open while the server was updated asks to be reloaded, and plays on until then", async () => {
  const stage = await openStage();
  const page = await stage.enter("demo-pulse");
  const notice = page.getByText("Velmora has been updated");

  await stage.restartServer(2500);
  await page.keyboard.press(" ");
  await page.waitForFunction("window.playheadX > 50");
  expect(await notice.count()).toBe(0);

  // Each program has a name of its own, and the next one takes the place of the last.
  await page.route("**/client/chunks/page-*.js", (route) => route.fulfill({ status: 404 }));
  await stage.restartServer(2500);
  await notice.waitFor();
  const before = Number(await page.evaluate("window.playheadX"));
  await page.waitForFunction(`window.playheadX > ${before}`);
  await stage.close();
});
