/*
 * Drives several pages against one server and checks what the playing of one does to the others
 * when it leaves the group, is isolated or loses its line. One stage, opened as the module loads,
 * serves every test, so projects on its disk and pages left open live on from test to test. The
 * project "alone" is written by the first test and entered again by the last two, which therefore
 * cannot run by themselves. Conditions are often strings because names such as `isPlaying` exist
 * in the page and not in TypeScript here.
 */
import { afterAll, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, pressInTurn, writeProject } from "./stage.ts";

const stage = await openStage();
afterAll(async () => {
  await stage.close();
  await closeBrowser();
});

test("who has left the room stays outside after a reload, plays alone, and comes back", async () => {
  const score = drawing(1000, 200, `<rect x="10" y="10" width="980" height="180"/>`);
  await writeProject(stage.projectsDir, "alone", { "score.svg": score });
  const [performer, room] = [await stage.open("?project=alone"), await stage.open("?project=alone")];
  const isPlaying = (page: typeof room) => page.evaluate("isPlaying");
  const leave = performer.locator("#ws-toggle-button");
  // Ready state 1 is an open WebSocket, so the click below leaves a connection that really stands.
  await performer.waitForFunction("socket?.readyState === 1");
  await leave.click();
  await performer.reload();
  await performer.waitForFunction(
    "document.querySelector('#score') && !document.querySelector('.velmora-loader.visible')",
  );
  expect(await leave.getAttribute("title")).toBe("Disconnected from group (click to rejoin)");
  // Null rather than a closed socket: after the reload the page has not even begun to connect.
  expect(await performer.evaluate("socket")).toBeNull();
  await performer.keyboard.press(" ");
  expect([await isPlaying(performer), await isPlaying(room)]).toEqual([true, false]);

  await leave.click();
  // The performer was playing alone and the room was not, so coming back means taking over the
  // room's standstill.
  await performer.waitForFunction("socket?.readyState === 1 && !isPlaying");
  await pressInTurn(() => performer.keyboard.press(" "));
  await room.waitForFunction("isPlaying");
});

test.for(["isolated", "outside the group", "without a network"])(
  "a device that plays on %s gets over each rest by itself, and moves nobody by what it meets",
  async (how) => {
    const cue = (x: number, text: string) => `<rect data-velmora="${text}" x="${x}" width="4" height="50"/>`;
    // Each rest leads to just before the next one: the page goes on to B at 800, the jump at 900
    // to C at 1500, the stopwatch at 1600 to D at 5500. Getting past 5500 thus needs every one of
    // them to end by itself.
    const cues = [
      cue(300, "pause(dur:0.5)"),
      cue(400, "speed(4)"),
      cue(500, "page(leaf:0.5, after:nav(scroll@B))"),
      cue(900, "nav(jump@C, repeats:1)"),
      cue(1600, "stopwatch(dur:1, next:'nav(scroll@D)')"),
      ...[800, 1500, 5500].map(
        (x, index) => `<text id="rehearsal_${"BCD"[index]}" x="${x}" y="90">Mark</text>`,
      ),
    ];
    const drawings = { "score.svg": drawing(6000, 100, cues.join("")), "pages/leaf.svg": drawing(9, 9, "") };
    // So slow that a busy machine can stop the others before their first rest.
    // Whoever played before has left their room in the middle of the score.
    const project = `met-${how.replaceAll(" ", "-")}`;
    // Spread evenly, 6000 units in 4 minutes are 25 a second, which leaves about 12 seconds before
    // the first rest at 300.
    await writeProject(stage.projectsDir, project, drawings, { duration_minutes: 4 });
    const cable = await stage.layCable();
    const other = await stage.enter(project);
    const performer = await stage.enter(project, { port: cable.port });
    await performer.keyboard.press(" ");
    // The key was pressed on the performer's page. Seeing the other one move proves that the start
    // came through before the two are separated.
    await other.waitForFunction("isPlaying && playheadX > 50");
    if (how === "isolated") await performer.evaluate("isolateTransport()");
    // A click by the mouse would first wait until the button rests, while the others play on.
    else if (how === "outside the group") await performer.dispatchEvent("#ws-toggle-button", "click");
    else cable.cut();
    // Paused after the separation, so the performer must play on. Whatever cue shows up on this
    // page later can only have come from the performer.
    await other.evaluate("pausePlayback()");
    await performer.waitForFunction("isPlaying && playheadX > 5500", null, { timeout: 60_000 });
    const whereOthersStand = `[isPlaying, playheadX < 300, speedMultiplier, pageState.mode,
      document.getElementById("cue-stopwatch-countdown")]`;
    // In turn: still paused, short of the first cue at 300, untouched by `speed(4)`, not on the
    // leaf, and without a stopwatch.
    expect(await other.evaluate(whereOthersStand)).toEqual([false, true, 1, "scroll", null]);
    await Promise.all([other, performer].map((page) => page.close()));
  },
);

test("who was isolated comes back to the others also from a page, and to one", async () => {
  const marks = [100, 2000].map(
    (x, index) => `<text id="rehearsal_${"AB"[index]}" x="${x}" y="90">Mark</text>`,
  );
  // It lies 50 behind mark B at 2000, so whoever starts from B is on the page almost at once.
  const cue = `<rect data-velmora="page(leaf)" x="2050" width="4" height="50"/>`;
  const drawings = {
    "score.svg": drawing(6000, 100, marks.join("") + cue),
    "pages/leaf.svg": drawing(9, 9, ""),
  };
  await writeProject(stage.projectsDir, "leaves", drawings, { duration_minutes: 1 });
  const [performer, other] = [await stage.enter("leaves"), await stage.enter("leaves")];
  const isOnPage = "pageState.current === 'leaf'";

  await other.evaluate("jumpToRehearsalMark('B')");
  await performer.waitForFunction("playheadX > 1900");
  await performer.evaluate("isolateTransport()");
  // The group goes back to 100 while the performer stays near 2000 and runs into the page alone.
  // Its return must then undo both, the page and the place.
  await other.evaluate("jumpToRehearsalMark('A')");
  await performer.evaluate("startPlayback()");
  await performer.waitForFunction(isOnPage);
  await performer.evaluate("deisolateTransport()");
  await performer.waitForFunction("pageState.mode === 'scroll' && playheadX < 1900");

  await other.evaluate("pausePlayback()");
  await performer.waitForFunction("!isPlaying");
  // Who is back leads the others at once.
  await performer.evaluate("isolateTransport(); deisolateTransport(); startPlayback()");
  await other.waitForFunction("isPlaying");

  // Now the other way round: the group goes onto the page while the performer is away, and the
  // return has to open it there too.
  await performer.evaluate("isolateTransport()");
  await other.evaluate("jumpToRehearsalMark('B')");
  await other.evaluate("startPlayback()");
  await other.waitForFunction(isOnPage);
  await performer.evaluate("deisolateTransport()");
  await performer.waitForFunction(isOnPage);
});

test("a stray key on the start screen does not stop the others", async () => {
  const performer = await stage.enter("alone");
  await performer.evaluate("startPlayback()");
  const visitor = await stage.open("");
  // The visitor must first know that the others play, or the last check would say nothing about
  // the keys.
  await visitor.waitForFunction("socket?.readyState === 1 && isPlaying");
  await visitor.keyboard.press(" ");
  await visitor.keyboard.press("ArrowLeft");
  expect(await visitor.evaluate("isPlaying")).toBe(true);
});

test("a performer soon sees that the line is gone, and that it is back, and nothing of a hiccup", async () => {
  const cable = await stage.layCable();
  const page = await stage.open("?project=alone", { port: cable.port });
  await page.waitForFunction("socket?.readyState === 1 && document.querySelector('#score')");
  const sign = page.locator("#line-sign");
  // The handle keeps the list alive in the page, where the observer goes on filling it.
  // `jsonValue` later reads what it holds by then.
  const news = await page.evaluateHandle(() => {
    const heard: string[] = [];
    const shown = document.querySelector("#line-sign")!;
    new MutationObserver(() => heard.push(shown.textContent ?? "")).observe(shown, { childList: true });
    return heard;
  });
  cable.hold();
  await new Promise((resolve) => setTimeout(resolve, 700));
  cable.mend();
  // Had it been noticed, this would come later than the word of the next loss.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(await news.jsonValue()).toEqual([]);

  cable.cut();
  const lost = sign.filter({ hasText: "Connection lost" });
  // Before the page gives the connection up.
  await expect
    .poll(async () => [await lost.isVisible(), await page.evaluate("socket?.readyState")])
    .toEqual([true, 1]);
  expect(await page.locator("#ws-toggle-button").getAttribute("title")).toMatch(/^Connection lost/);
  cable.mend();
  await sign.filter({ hasText: "Connected again" }).waitFor();
  expect(await page.locator("#ws-toggle-button").getAttribute("title")).toMatch(/^Connected to group/);
  await sign.waitFor({ state: "hidden" });
});
