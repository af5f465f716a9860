/*
 * Writes notes on the pages of several performers and checks that they reach the right screens and
 * the disk, and stay beside their music when the score file is replaced. `write` works through the
 * editor by hand, `compose` puts a new score on the disk, and `shows` and `kept` wait for or read
 * the outcome on screen and in `annotations.json`. Each test has a stage of its own with two
 * projects of the same score, while the browser is shared until the end. Cables and restarts of
 * the server are put between these steps to see that nothing gets lost.
 */
import { readFile, rename, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Cable, closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;

beforeEach(async () => {
  stage = await openStage();
  const score = {
    "score.svg": drawing(3000, 300, '<rect id="bar" x="10" y="10" width="2000" height="200"/>'),
  };
  await writeProject(stage.projectsDir, "hall", score);
  await writeProject(stage.projectsDir, "foyer", score);
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/**
 * The port is that of a cable, which lets a test hold or cut the line of this page alone.
 */
const enter = (project = "hall", port?: number): Promise<Page> => stage.enter(project, port ? { port } : {});

/** Writes a note as a performer does: with a double click in the edit mode. */
async function write(page: Page, text: string, y: number, scope = "shared"): Promise<void> {
  // Clicked before each double click, here and where tests open the editor themselves, so the edit
  // mode is expected to be off when this begins.
  await page.click("#annotation-toggle");
  // All notes get the same x and differ only in height, which lets tests compare their places
  // directly. Callers pick a free y, since a double click on a pin opens that note instead.
  await page.mouse.dblclick(800, y);
  await page.fill(".note-text", text);
  await page.click('.vlm-anno-editor label:has-text("Scope:") button');
  await page.click(`.vlm-anno-editor [role="option"]:has-text("${scope}")`);
  await page.click(".vlm-anno-editor .vlm-dialog-btn--primary");
}

async function cutUntilNoticed(page: Page, cable: Cable, meanwhile: () => Promise<void>): Promise<void> {
  // Listening starts before the cut and is awaited after `meanwhile`, so the line is not missed if
  // it comes while the notes are still being written.
  const noticed = page.waitForEvent("console", (line) => line.text().includes("fallen silent"));
  cable.cut();
  await meanwhile();
  await noticed;
  // Mended only once the page has noticed the loss; earlier, it might pass for a mere delay.
  cable.mend();
}

const notesOn = async (page: Page) => (await page.locator(".vlm-anno-label").allInnerTexts()).sort();
/**
 * The labels are sorted, so the expected notes must be given in alphabetical order. With none
 * given, it waits until the page shows no note at all.
 */
const shows = (page: Page, ...notes: string[]) =>
  vi.waitFor(async () => expect(await notesOn(page)).toEqual(notes), 20_000);
/**
 * Reads the file anew on each call and throws while it is absent or not whole JSON, so callers
 * wrap it in `vi.waitFor` to try again.
 */
const kept = async (project = "hall") => {
  const list = JSON.parse(await readFile(join(stage.projectsDir, project, "annotations.json"), "utf8"));
  return (list.items as { text: string }[]).map(({ text }) => text).sort();
};

test("notes of two who write at once are on every screen, and what is written for oneself on one", async () => {
  const [ana, ben] = await Promise.all([enter(), enter()]);
  await Promise.all([write(ana!, "breathe", 200), write(ben!, "slower", 300)]);
  await write(ana!, "buy milk", 400, "local");
  await shows(ana!, "breathe", "buy milk", "slower");
  await shows(ben!, "breathe", "slower");
  const late = await enter();
  await shows(late, "breathe", "slower");
  // The private note is kept on the server's disk as well, though no other page shows it. Waiting
  // for it here makes sure that the reload finds all three.
  await vi.waitFor(async () => expect(await kept()).toEqual(["breathe", "buy milk", "slower"]));
  await ana!.reload();
  await shows(ana!, "breathe", "buy milk", "slower");
});

/**
 * Saves the score with all music that far from where it first was, and waits until the page shows it. `saved` is the time of
 * the save, in seconds.
 */
async function compose(page: Page, shift: number, length = 3000, saved = Date.now() / 1000): Promise<void> {
  const bars = [1, 2, 3].map((bar) => `<rect id="bar${bar}" x="${shift + 500 * bar}" width="9" height="9"/>`);
  const score = join(stage.projectsDir, "hall/score.svg");
  // Written under another name and given its time first, then renamed: the score is replaced in
  // one step, and nobody can read half a file or one with the wrong time.
  await writeFile(`${score}.new`, drawing(length, 300, bars.join("")));
  await utimes(`${score}.new`, saved, saved);
  await rename(`${score}.new`, score);
  // Attached is enough, as a bar may lie outside the visible part. The wait tells something only
  // if the shift differs from the one already shown.
  await page.waitForSelector(`#score #bar1[x="${shift + 500}"]`, { state: "attached" });
}

test("a note that is being written goes along with the others as a composer moves all music, again and again within a second", async () => {
  const page = await enter();
  // The three saves fall at .1, .3 and .6 of the same second, so a time cut to whole seconds could
  // not tell them apart.
  const second = Math.floor(Date.now() / 1000) + 0.1;
  const xOf = (text: string) =>
    page.locator(".vlm-anno-pin", { hasText: text }).evaluate((pin) => pin.style.getPropertyValue("--x"));
  await compose(page, 0, 3000, second);
  await write(page, "breathe", 400);
  const before = Number(await xOf("breathe"));
  await page.click("#annotation-toggle");
  await page.mouse.dblclick(800, 500);
  await page.fill(".note-text", "softer");
  await compose(page, 200, 3000, second + 0.2);
  await vi.waitFor(async () => expect(Number(await xOf("breathe"))).toBeCloseTo(before + 200), 5000);
  // Shifts count from the first place and do not add up: after 200, this one moves the music by
  // 300 more, and the note must stand at `before + 500`. The score also grows longer.
  await compose(page, 500, 3300, second + 0.5);
  await vi.waitFor(async () => expect(Number(await xOf("breathe"))).toBeCloseTo(before + 500), 5000);
  await page.click(".vlm-anno-editor .vlm-dialog-btn--primary");
  // Both notes were begun at the same x, 800, one saved before the moves and one still open during
  // them. Equal places mean that the draft took part in both moves.
  expect(await xOf("softer")).toBe(await xOf("breathe"));
});

/** Notes on each painted frame how far the first note stands from the first bar, in px. */
function watchFrames(): void {
  // A set of whole pixels: if the note never leaves its bar, it ends with exactly one number,
  // however many frames were looked at.
  const seen = new Set<number>();
  const leftOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect().left;
  const look = () => {
    const [bar, pin] = [leftOf("#bar1"), leftOf(".vlm-anno-pin")];
    if (bar !== undefined && pin !== undefined) seen.add(Math.round(pin - bar));
  };
  // Sizes are told after all else that a frame does.
  const host = document.body.appendChild(document.createElement("div"));
  // In a shadow root, the selectors of the page's own styles do not reach the box and cannot fix
  // its width.
  const box = host.attachShadow({ mode: "open" }).appendChild(document.createElement("div"));
  new ResizeObserver(look).observe(box);
  const tick = () => {
    // An observer reports only a size that has changed, so the width has to flip between 1px and
    // 2px to be told on every frame.
    box.style.width = box.style.width === "1px" ? "2px" : "1px";
    requestAnimationFrame(tick);
  };
  tick();
  Reflect.set(globalThis, "seenBeside", seen);
}

test("nobody sees a note beside its music, in the room or outside, and what is written there is on it for all", async () => {
  const pages = [await enter(), await enter()] as const;
  const [ana, ben] = pages;
  for (const page of pages) await compose(page, 0);
  await write(ana, "breathe", 200);
  // The pin must be there before the watching begins and before Ben leaves the room.
  await shows(ben, "breathe");
  await ben.click("#ws-toggle-button");
  for (const page of pages) await page.evaluate(watchFrames);
  for (const [shift, length] of [
    [200, 3000],
    [500, 3300],
    [100, 3000],
  ] as const) {
    for (const page of pages) await compose(page, shift, length);
    // Gives late frames time to be counted before the next move, as a wrong place may show only
    // after the new score does.
    await ben.waitForTimeout(700);
  }
  for (const page of pages)
    expect(await page.evaluate(() => [...Reflect.get(globalThis, "seenBeside")])).toHaveLength(1);

  await write(ben, "softer", 400);
  await shows(ana, "breathe", "softer");
  const places = (page: Page) =>
    page
      .locator(".vlm-anno-pin")
      .evaluateAll((pins) => pins.map((pin) => Math.round(Number(pin.style.getPropertyValue("--x")))));
  expect(await places(ana)).toEqual(await places(ben));
});

test("what is written without a network lies beside its music, also once a composer has moved that", async () => {
  const cable = await stage.layCable();
  const [ana, ben] = [await enter("hall", cable.port), await enter()];
  for (const page of [ana, ben]) await compose(page, 0);
  await write(ben, "breathe", 200);
  await shows(ana, "breathe");
  const pins = (page: Page) =>
    page
      .locator(".vlm-anno-pin")
      .evaluateAll((all) =>
        all
          .map((pin) => [pin.textContent?.trim(), Math.round(Number(pin.style.getPropertyValue("--x")))])
          .sort(),
      );
  // Where the note stands before the cut. The one written alone is put at the same x, so both are
  // expected at `x + 200`.
  const x = Number((await pins(ana))[0]?.[1]);
  await cutUntilNoticed(ana, cable, async () => {
    await write(ana, "alone", 400);
    await ana.click("#annotation-toggle");
    await ana.locator(".vlm-anno-pin", { hasText: "breathe" }).dblclick();
    await ana.fill(".note-text", "breathe out");
    await ana.click(".vlm-anno-editor .vlm-dialog-btn--primary");
    // Waits for Ben's page only; Ana's is cut off and still has the old score, on which both of
    // her notes were written.
    await compose(ben, 200);
  });
  for (const page of [ana, ben])
    await expect
      .poll(() => pins(page), { timeout: 20_000 })
      .toEqual([
        ["alone", x + 200],
        ["breathe out", x + 200],
      ]);
});

test("nothing is lost with the cable, the server or a switch to another project", async () => {
  const cable = await stage.layCable();
  const [ana, ben] = [await enter("hall", cable.port), await enter()];
  await cutUntilNoticed(ana, cable, async () => {
    await write(ana, "written alone", 200);
    await write(ben, "written meanwhile", 300);
  });
  for (const page of [ana, ben]) await shows(page, "written alone", "written meanwhile");

  await write(ben, "just before", 400);
  // Not awaited yet, so that the next note is written while the restart is under way.
  const restart = stage.restartServer(5000);
  await write(ana, "just after", 100);
  await restart;
  for (const page of [ana, ben])
    await shows(page, "just after", "just before", "written alone", "written meanwhile");

  cable.hold();
  await write(ana, "on the way out", 500);
  // The project is switched while the note may still be stuck in the held line. Awaiting this
  // before the cable is mended could wait forever if loading needs that line.
  const opened = ana.evaluate(() => Reflect.get(globalThis, "loadProject")("foyer"));
  cable.mend();
  await opened;
  // The foyer has no notes, and none from the hall may come along.
  await shows(ana);
  await shows(ben, "just after", "just before", "on the way out", "written alone", "written meanwhile");
});

test("pages keep their notes while a server that was started anew has yet to find the disk", async () => {
  const [ana, ben] = [await enter(), await enter()];
  await write(ana, "before", 200);
  await vi.waitFor(async () => expect(await kept()).toEqual(["before"]));
  const folder = join(stage.projectsDir, "hall");
  // The new name lies beside the projects folder and not in it, so the server cannot take it for
  // another project.
  await rename(folder, `${stage.projectsDir}.unplugged`);
  await stage.restartServer();
  await write(ana, "without it", 300);
  await ana.waitForEvent("console", (line) => line.text().includes("Failed to load from server"));
  await shows(ben, "before");
  await rename(`${stage.projectsDir}.unplugged`, folder);
  for (const page of [ana, ben]) await shows(page, "before", "without it");
  await vi.waitFor(async () => expect(await kept()).toEqual(["before", "without it"]));
});

test("the playhead plays notes that were there before the pages, and each goes out once", async () => {
  // The bell lies at x 100 and the gong at 300, so the playhead meets them in this order, and each
  // sends a message with its own address.
  const items = ["bell", "gong"].map((text, index) => ({
    id: text,
    kind: "trigger",
    text,
    scope: "shared",
    createdAt: 1,
    updatedAt: 1,
    anchor: { mode: "scroll" },
    placement: { space: "score", x: 100 + index * 200, y: 50 },
    trigger: { type: "audio", playheadTrigger: true, dslOverride: `osc(addr:${text})` },
  }));
  await writeFile(join(stage.projectsDir, "hall/annotations.json"), JSON.stringify({ items }));
  await writeFile(join(stage.projectsDir, "hall/preferences.json"), '{ "duration_minutes": 0.5 }');
  // Only the first page is used, but the second is open as well: if each page sent the notes it
  // plays, the bell would be heard twice before the gong.
  const [page] = [await enter(), await enter()];
  await page.click("#toggle-button");
  await expect
    .poll(() => stage.heard.map(({ address }) => address))
    .toEqual(["/velmora/bell", "/velmora/gong"]);
});
