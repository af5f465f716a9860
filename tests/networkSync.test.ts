import { afterAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, writeProject } from "./stage.ts";

const stage = await openStage();
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

test("who has left the room stays outside after a reload, plays alone, and comes back", async () => {
  const score = drawing(1000, 200, `<rect x="10" y="10" width="980" height="180"/>`);
  await writeProject(stage.projectsDir, "alone", { "score.svg": score });
  const [performer, room] = [await stage.enter("?project=alone"), await stage.enter("?project=alone")];
  const isPlaying = (page: typeof room) => page.evaluate("isPlaying");
  const leave = performer.locator("#ws-toggle-button");
  await performer.waitForFunction("socket?.readyState === 1");
  await leave.click();
  await performer.reload();
  await performer.waitForFunction(
    "document.querySelector('#score') && !document.querySelector('.velmora-loader.visible')",
  );
  expect(await leave.getAttribute("title")).toBe("Disconnected from group (click to rejoin)");
  expect(await performer.evaluate("socket")).toBeNull();
  await performer.keyboard.press(" ");
  expect([await isPlaying(performer), await isPlaying(room)]).toEqual([true, false]);

  await leave.click();
  await performer.waitForFunction("socket?.readyState === 1 && !isPlaying");
  await performer.keyboard.press(" ");
  await room.waitForFunction("isPlaying");
});

test("a stray key on the start screen does not stop the others", async () => {
  const performer = await stage.enter("?project=alone");
  await performer.waitForFunction("socket?.readyState === 1 && document.querySelector('#score')");
  await performer.evaluate("startPlayback()");
  const visitor = await stage.enter("");
  await visitor.waitForFunction("socket?.readyState === 1 && isPlaying");
  await visitor.keyboard.press(" ");
  await visitor.keyboard.press("ArrowLeft");
  expect(await visitor.evaluate("isPlaying")).toBe(true);
});
