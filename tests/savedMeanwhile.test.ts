/*
 * Saves project files while pages have the score open, and checks what each screen takes over and
 * what it keeps. Each test writes the project "piece" on a fresh stage, opens its pages, and only
 * then saves a changed file and waits for a selector that the new content alone matches. BEFORE
 * and AFTER differ in width and in the id of their shape, so #before and #after tell which drawing
 * a screen shows. Several tests keep a performer busy during the save, to see that typing,
 * dragging or an open dialog is not disturbed.
 */
import { writeFile } from "node:fs/promises";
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

const BEFORE = drawing(4000, 200, `<rect id="before" width="40" height="40"/>`);
/** A drawing of another size: it is opened anew. */
const AFTER = drawing(4001, 200, `<rect id="after" width="40" height="40"/>`);

/**
 * Works only with a score that holds an element with the id before; tests whose scores have none
 * call stage.open themselves. It returns once the loader is no longer visible, so that the clicks
 * and keys that follow meet the score.
 */
const enter = async () => {
  const page = await stage.open("?project=piece");
  await page.waitForSelector("#score #before", { state: "attached" });
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  return page;
};
/**
 * A missing playheadX becomes NaN, which no comparison accepts, so a poll on it goes on waiting
 * instead of passing by mistake.
 */
const place = (page: Page) => page.evaluate(() => Number(Reflect.get(globalThis, "playheadX")));
/**
 * Playwright gives null for an element that is not visible, and the exclamation mark rules that
 * out only for the type checker. Call it for shapes that are on the screen.
 */
const boxOf = async (page: Page, selector: string) => (await page.locator(selector).boundingBox())!;
const isDark = (page: Page) => page.evaluate(() => document.documentElement.style.filter.includes("invert"));

test("a screen that its owner has locked stays locked when the score comes anew", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE }, { projectTitle: "Tide" });
  const page = await enter();
  // Gives null when the call fails in the page, for instance during a load. Neither toBe(true) nor
  // toBe(false) accepts that, so a page that cannot answer never counts as locked or unlocked.
  const isLocked = () => page.evaluate("isScreenLocked()").catch(() => null);
  await page.evaluate("lockScreen()");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  await page.waitForSelector("#score #after", { state: "attached" });
  expect(await isLocked()).toBe(true);
  await page.waitForSelector("#lock-project-title:text('Tide')");

  // After a step back in the history the screen must still answer true; a page without
  // isScreenLocked would give null and fail here.
  await page.goBack();
  expect(await isLocked()).toBe(true);
  // Unlocking has to outlast a reload too, otherwise a lock kept for the new score would come
  // back.
  await page.dblclick("#unlock-screen-btn");
  await page.reload();
  expect(await isLocked()).toBe(false);
});

test("a drawing saved while it plays comes to every screen, once it is whole", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE }, { duration_minutes: 1 });
  const pages = [await enter(), await enter()] as const;
  // Only the second screen is inverted. The last check expects false and true, so the new drawing
  // may neither reset this choice nor spread it to the other screen.
  await pages[1].click("#invert-button");
  await pages[0].click("#toggle-button");
  await expect.poll(() => place(pages[1])).toBeGreaterThan(100);

  // Long enough for every page to have looked twice.
  const file = join(stage.projectsDir, "piece/score.svg");
  // Leaves out the last 20 characters, so the file has no proper end, like a save caught half way.
  await writeFile(file, AFTER.slice(0, -20));
  await pages[1].waitForSelector("text=score.svg was saved with a fault");
  // Read while the faulty file is on disk. The old drawing must still be there, and after the
  // whole file has come the playhead must get beyond this place, which shows that playback went on
  // and did not start over.
  const reached = await place(pages[1]);
  expect(await pages[1].locator("#score #before").count()).toBe(1);

  await writeFile(file, AFTER);
  for (const page of pages) await page.waitForSelector("#score #after", { state: "attached" });
  await expect.poll(() => place(pages[1])).toBeGreaterThan(reached);
  expect([await isDark(pages[0]), await isDark(pages[1])]).toEqual([false, true]);
});

test("a screen whose line has lost its packets for a while shows what was saved meanwhile", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE });
  // The page reaches the server through the port of this cable, while the test writes straight to
  // the disk. So the line can be cut for the page and the file still be saved.
  const cable = await stage.layCable();
  const page = await stage.open("?project=piece", { port: cable.port });
  await page.waitForSelector("#score #before", { state: "attached" });
  // Just as it asks whether there is anything new.
  await page.waitForRequest((request) => request.method() === "HEAD" && /score\.svg/.test(request.url()));
  cable.cut();
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  // The new drawing is already on disk during these three seconds, so the page has to find out
  // about it after the line is mended, although its question was under way when the line was cut.
  await page.waitForTimeout(3000);
  cable.mend();
  await page.waitForSelector("#score #after", { state: "attached" });
});

test("settings that are edited in their file hold on every screen", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE }, { projectTitle: "Tide" });
  const pages = await Promise.all([enter(), enter()]);
  // Passes no drawing, only the changed settings, so the new title cannot come along with a new
  // score.
  await writeProject(stage.projectsDir, "piece", {}, { projectTitle: "Ebb" });
  for (const page of pages) await expect.poll(() => page.title(), { timeout: 8000 }).toContain("Ebb");
});

test("a shape can be dragged as soon as its cues say so", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE });
  const page = await enter();
  // Only the first match is replaced, and the shape keeps its id and size. The drawing keeps its
  // width as well, so the cue is the only thing that changes.
  const dragged = BEFORE.replace("<rect", '<rect data-velmora="drag() osc(addr:bell)"');
  await writeFile(join(stage.projectsDir, "piece/score.svg"), dragged);
  await page.waitForSelector("#score #before[data-velmora-drag]", { state: "attached" });
  // The drag() part has been taken out of the attribute and is marked by data-velmora-drag
  // instead; the rest of the cue stays behind.
  expect(await page.locator("#score #before").getAttribute("data-velmora")).toBe("osc(addr:bell)");
});

test("a saved score leaves each screen as its performer has set it, in full screen as well", async () => {
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE });
  const [inWindow, inFullScreen] = [await enter(), await enter()] as const;
  await inFullScreen.click("#fullscreen-button");
  // Both screens get the same settings by hand. Waiting for the dismissed bar makes sure that the
  // click has taken effect before the score is saved.
  for (const page of [inWindow, inFullScreen]) {
    await page.click("#playhead-toggle-button");
    await page.click("#pin-topbar");
    await page.waitForSelector("#top-bar.dismissed", { state: "attached" });
  }
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  for (const page of [inWindow, inFullScreen]) {
    await page.waitForSelector("#score #after", { state: "attached" });
    await page.waitForSelector("#top-bar.dismissed", { state: "attached" });
    await page.waitForSelector("#playhead-toggle-button[data-state=playhead]");
  }
  // Browsers leave full screen when the document is unloaded, so this holds only if the new score
  // came in without a page load.
  expect(await inFullScreen.evaluate(() => document.fullscreenElement !== null)).toBe(true);
});

test("whoever writes, and whatever moves, goes on as a composer moves, adds and removes shapes", async () => {
  const wheel = `<rect id="wheel" x="500" y="90" width="20" height="20" data-velmora="rotate(dur:600, uid:wheel)"/>`;
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": drawing(4000, 200, `<g id="layer"><rect id="before" width="40" height="40"/>${wheel}</g>`),
  });
  const page = await enter();
  await page.click("#annotation-toggle");
  await page.mouse.dblclick(800, 400);
  await page.fill(".note-text", "breathe");
  // A handle to the live registry entry, not a copy. The check after the save thus asks this very
  // object whether its animation still runs; a wheel that was stopped and started anew under
  // another entry would not pass for it.
  const wheelBefore = await page.evaluateHandle(() => Reflect.get(globalThis, "velmoraAnimRegistry").wheel);

  // One save makes three changes: #before goes, #added comes in ahead of the wheel, and the layer
  // gets an opacity. The wheel's own markup stays the same, so it has no reason to stop.
  const added = `<circle id="added" cx="300" cy="50" r="9" data-velmora="osc(addr:bell)"/>`;
  await writeFile(
    join(stage.projectsDir, "piece/score.svg"),
    drawing(4000, 200, `<g id="layer" opacity="0.9">${added}${wheel}</g>`),
  );
  await page.waitForSelector("#score #layer[opacity='0.9'] #added", { state: "attached" });
  expect(await page.locator("#score #before").count()).toBe(0);
  // Typed without a click into the field, so the words arrive there only if the save has left
  // focus and caret alone.
  await page.keyboard.type(" in");
  expect(await page.inputValue(".note-text")).toBe("breathe in");
  expect(await wheelBefore.evaluate(({ cfg }) => cfg._anim !== null && !cfg._stopped)).toBe(true);
  expect(await page.evaluate("cues.map((cue) => cue.id)")).toContain("osc(addr:bell)");

  // This drawing has another width and shares no shape with the last one, so the note must also
  // survive the replacement of the whole score.
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  await page.waitForSelector("#score #after", { state: "attached" });
  await page.keyboard.type(", and out");
  expect(await page.inputValue(".note-text")).toBe("breathe in, and out");
});

test("a shape turns by its changed cue from the same moment on, on every screen", async () => {
  const wheel = (seconds: number) =>
    BEFORE.replace("<rect", `<rect data-velmora="rotate(dur:${seconds}, uid:wheel)"`);
  await writeProject(stage.projectsDir, "piece", { "score.svg": wheel(20) });
  const pages = [await enter(), await enter(), await enter()];
  // Started before the file is written and awaited only after it, because each promise settles at
  // the first change of the cue. Awaiting them here would never end.
  const changing = pages.map((page) =>
    page.evaluate(
      () =>
        new Promise<number>((tell) => {
          // Watches this one element. If the save put another shape in its place instead of
          // changing the attribute, the promise would not settle and the test would time out.
          const wheel = document.querySelector("#score #before")!;
          new MutationObserver(() => tell(Date.now())).observe(wheel, { attributeFilter: ["data-velmora"] });
        }),
    ),
  );
  await writeFile(join(stage.projectsDir, "piece/score.svg"), wheel(10));
  const moments = await Promise.all(changing);
  // The pages run on one computer, so their clocks can be compared. Moments of 1000, 1120 and 1250
  // ms lie 250 ms apart and pass.
  expect(Math.max(...moments) - Math.min(...moments)).toBeLessThan(300);
});

test("pages that come, their blocks and a page saved as it is shown reach whoever has the score open", async () => {
  const page = (id: string, block = "") =>
    drawing(900, 200, `<g id="reuse(${block})"><path id="${id}"/></g>`);
  // The score asks for the block bar with use(bar), and the library page supplies it with
  // reuse(bar). So #old inside #score shows that the block was put into the score.
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": BEFORE.replace("</svg>", `<rect id="use(bar)" width="9" height="9"/></svg>`),
    "pages/library.svg": page("old", "bar"),
  });
  const screen = await enter();
  await screen.waitForSelector("#score #old", { state: "attached" });
  const write = (name: string, text: string) =>
    writeFile(join(stage.projectsDir, `piece/pages/${name}.svg`), text);
  // The score file itself is not touched here; the changed block has to reach it through the
  // library page alone.
  await write("library", page("new", "bar"));
  // This page did not exist when the screen was opened, so its entry in the page list, chosen
  // below, can only come from this save.
  await write("one", page("first"));
  await screen.waitForSelector("#score #new", { state: "attached" });
  await screen.selectOption("#page-select", "one");
  await screen.waitForSelector("#pageSVG #first", { state: "attached" });
  await write("one", page("second"));
  await screen.waitForSelector("#pageSVG #second", { state: "attached" });
});

const READY = "text=A new drawing is ready";

test("whoever waits for a longer drawing has the same music and the same notes before them as all others", async () => {
  const bar = (width: number) => drawing(width, 200, `<rect id="before" x="300" width="9" height="40"/>`);
  const note = { id: "ann_1", kind: "text", text: "breathe", scope: "shared", createdAt: 1, updatedAt: 1 };
  // The note is anchored at x 300, the same place as the shape, so that both can be followed on
  // the screen together.
  const placed = { ...note, anchor: { mode: "scroll" }, placement: { space: "score", x: 300, y: 90 } };
  await writeProject(stage.projectsDir, "piece", {
    "score.svg": bar(4000),
    "annotations.json": JSON.stringify({ version: 1, items: [placed] }),
  });
  const [busy, free] = [await enter(), await enter()];
  await busy.keyboard.press("ArrowRight");
  for (const page of [busy, free]) await expect.poll(() => place(page)).toBeGreaterThan(1);
  const before = (await boxOf(busy, "#before")).x;
  // The open preferences keep this screen busy: it only announces the new drawing, while the free
  // one takes it at once.
  await busy.click("#hamburger-dropdown > button");
  await busy.click('[data-value="preferences"]');
  await writeFile(join(stage.projectsDir, "piece/score.svg"), bar(400_000));
  await busy.waitForSelector(READY);
  await free.waitForSelector("#score[viewBox^='0 0 400000']", { state: "attached" });
  const seen = async (page: Page) =>
    [(await boxOf(page, "#before")).x, (await boxOf(page, ".vlm-anno-label")).x].map(Math.round);
  // Compares shape and note as text, rounded to whole pixels: "412,430" on both screens is alike,
  // "412,430" and "412,431" is not.
  const isAlike = async () => `${await seen(busy)}` === `${await seen(free)}`;
  await expect.poll(isAlike).toBe(true);
  // The drawing has become a hundred times as long, yet the shape must stand where it stood, or
  // the music would jump under the players.
  expect((await seen(free))[0]).toBe(Math.round(before));

  await writeFile(join(stage.projectsDir, "piece/score.svg"), bar(4000));
  await expect.poll(async () => (await seen(free))[0]).toBe(Math.round(before));
  await expect.poll(isAlike).toBe(true);
});

test("the playhead stays at its music as the page grows before it, also where all music was moved just before", async () => {
  // Moves all three bars by the same shift: 0 puts them at 500, 1000 and 1500, and 200 puts them
  // at 700, 1200 and 1700.
  const bars = (shift: number, length: number) =>
    drawing(
      length,
      200,
      [1, 2, 3].map((bar) => `<path id="bar${bar}" d="M${shift + 500 * bar} 9v9"/>`).join(""),
    );
  await writeProject(stage.projectsDir, "piece", { "score.svg": bars(0, 4000) });
  const page = await stage.open("?project=piece");
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  await page.keyboard.press("ArrowRight");
  await expect.poll(() => place(page)).toBeGreaterThan(1);
  const before = await place(page);
  // The music moves by 200 but the length stays 4000, so this save does not count as growth, and
  // the playhead is not expected to follow it.
  await writeFile(join(stage.projectsDir, "piece/score.svg"), bars(200, 4000));
  await page.waitForSelector("#score #bar1[d='M700 9v9']", { state: "attached" });
  await writeFile(join(stage.projectsDir, "piece/score.svg"), bars(500, 4300));
  await page.waitForSelector("#score #bar1[d='M1000 9v9']", { state: "attached" });
  // From the second save on, the bars stand 300 further right and the page is 300 longer. The
  // playhead goes along with that step only, hence before + 300 and not + 500.
  await expect.poll(() => place(page)).toBeCloseTo(before + 300);
});

test("a score without a size of its own is as long as its music, also once more of it was saved", async () => {
  // The svg has neither a size nor a viewBox, so its length must come from the shapes: the last
  // one starts at 900, is 100 wide and ends at 1000. With one more at 1900 it ends at 2000.
  const bars = (...starts: readonly number[]) =>
    `<svg xmlns="http://www.w3.org/2000/svg">${starts.map((x) => `<rect x="${x}" width="100" height="99"/>`).join("")}</svg>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": bars(0, 900) });
  const page = await stage.open("?project=piece");
  await page.waitForSelector("#score[viewBox='0 0 1000 99']", { state: "attached" });
  await writeFile(join(stage.projectsDir, "piece/score.svg"), bars(0, 900, 1900));
  await page.waitForSelector("#score[viewBox='0 0 2000 99']", { state: "attached" });
});

test("a pad under a hand follows it to the end, and the new drawing comes then", async () => {
  const pad = `<rect id="wind" data-velmora="controlXY(uid:wind, touchpt:kite)" y="60" width="100" height="100"/>
    <circle id="kite" r="9"/>`;
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE.replace("</svg>", `${pad}</svg>`) });
  const page = await enter();
  // Measured before the drag, as the mouse works in screen pixels and the kite will have moved by
  // the end.
  const [kite, wind] = [await boxOf(page, "#kite"), await boxOf(page, "#wind")];
  await page.mouse.move(kite.x + kite.width / 2, kite.y + kite.height / 2);
  await page.mouse.down();
  await page.mouse.move(wind.x + wind.width * 0.8, wind.y + wind.height * 0.8, { steps: 5 });
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  // The button is still down, so the new drawing may only be announced. The moves that follow have
  // to reach the old pad.
  await page.waitForSelector(READY);
  await page.mouse.move(wind.x + wind.width * 0.2, wind.y + wind.height * 0.2, { steps: 5 });
  const moved = await boxOf(page, "#kite");
  // The centre of the kite as a share of the pad's width. One digit of precision allows it to be
  // off by less than 0.05.
  expect((moved.x + moved.width / 2 - wind.x) / wind.width).toBeCloseTo(0.2, 1);
  await page.mouse.up();
  await page.waitForSelector("#score #after", { state: "attached" });
  expect(await page.locator(READY).count()).toBe(0);
});

test("a cue that is being written is written on in a drawing that comes anew", async () => {
  // The two versions differ in width only, so the drawing is opened anew while the cue under the
  // editor stays the same.
  const edited = (width: number) =>
    drawing(width, 200, `<rect id="before" y="60" width="40" height="40" data-velmora="osc(addr:bell)"/>`);
  await writeProject(stage.projectsDir, "piece", { "score.svg": edited(4000) });
  const page = await enter();
  await page.keyboard.press("i");
  await page.waitForSelector("#dsl-inspector-bar");
  const { x, y } = await boxOf(page, "#before");
  await page.mouse.click(x + 9, y + 9);
  await page.waitForSelector(".cue-text:focus");
  await page.keyboard.press("End");
  // Puts the caret before the closing bracket, so the typed text becomes part of the call:
  // osc(addr:bell, pitch).
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.type(", pitch");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), edited(4001));
  await page.waitForSelector("#score[viewBox^='0 0 4001']", { state: "attached" });
  await page.waitForSelector("#velmora-loader:not(.visible)", { state: "attached" });
  // Goes on without a click. The digits land after "pitch" only if text, focus and caret have all
  // come through the change of drawing.
  await page.keyboard.type(":60");
  expect(await page.inputValue(".cue-text")).toBe("osc(addr:bell, pitch:60)");
  await page.keyboard.press("Control+Enter");
  await page.waitForSelector("#score #before[data-velmora='osc(addr:bell, pitch:60)']", {
    state: "attached",
  });
});

test("a project with scripts of its own waits for a note to be written before it takes the page", async () => {
  // The script does nothing; its presence alone makes this a project with scripts, where the page
  // waits for the open note instead of changing the drawing around it.
  const script = { "extensions/light.js": "export const on = () => {};" };
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE, ...script });
  const page = await enter();
  await page.click("#annotation-toggle");
  await page.mouse.dblclick(800, 400);
  await page.fill(".note-text", "breathe");
  await writeFile(join(stage.projectsDir, "piece/score.svg"), AFTER);
  await page.waitForSelector(READY);
  await page.locator(".note-text").focus();
  await page.keyboard.type(" in");
  expect(await page.inputValue(".note-text")).toBe("breathe in");
  // Saving the note ends the wait. The new drawing must then come by itself, and the note must be
  // there with it.
  await page.click(".vlm-anno-editor >> text=/^Save/");
  await page.waitForSelector("#score #after", { state: "attached" });
  await page.waitForSelector("text=breathe in");
});

test("a screen reloaded among the room's pages turns on with the others", async () => {
  const pages = Object.fromEntries(
    ["a", "b", "c"].map((name) => [
      `pages/${name}.svg`,
      drawing(200, 200, `<text y="90">page ${name}</text>`),
    ]),
  );
  await writeProject(stage.projectsDir, "piece", { "score.svg": BEFORE, ...pages });
  const [first, second] = [await enter(), await enter()];
  await first.evaluate(() => {
    const fire = Reflect.get(globalThis, "handleCueTrigger") as (cue: string, ...how: boolean[]) => unknown;
    // Page c is given 600 so that it is still showing when both screens are checked, however long
    // the reload takes.
    void fire("page(Pseq(a:4, b:4, c:600))", false, true);
  });
  await second.waitForSelector("text=page a");
  // Reloaded while page a is showing, so this screen has to find its way back into a sequence that
  // is already running.
  await second.reload();
  for (const page of [first, second]) await page.waitForSelector("text=page c");
});
