/*
 * Puts one shape for each kind of cue that a hand can set off into a score, and checks that what
 * is done on one page shows on the others and on pages that come later. Clicks go to screen
 * coordinates, and the outcome is read from each page's registry and document as one object of
 * flags, which tests compare in part. Pages settle at different times, so the comparisons are
 * polled. The project is written anew for each test, as clicks change the state that its pages
 * share.
 */
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

/**
 * Cues stand in a double-quoted attribute, so their own double quotes are escaped. Without that,
 * the one in next:"text(…" would end the attribute early.
 */
const shape = (id: string, x: number, y: number, cue = "") =>
  `<rect id="${id}" data-velmora="${cue.replaceAll('"', "&quot;")}" x="${x}" y="${y}" width="40" height="40" fill="gray"/>`;

/** All show the one that chance has drawn on one screen. */
const WORDS = "pick:[ash,birch,cedar,elm,fir,hazel,larch,maple,oak,pine,rowan,yew], sync:true, dur:900";

/**
 * Some results are read under another name than the shape that is clicked: "off" fades the lamp,
 * and "turn" runs something with the uid wheel.
 */
const SHAPES = [
  shape("pedal", 2, 300, "rotate(dur:5, init:armed, trig:midi, midi:cc64)"),
  shape("chance", 40, 60, "rotate(dur:rand(4,6), trig:click)"),
  shape("veil", 100, 60, "fade(mode:out, dur:0.2, click:1)"),
  shape("beat", 160, 60, "metro(uid:pulse, bpm:90, click:1, hideTrigger:0)"),
  shape("film", 220, 60, "video(file:sea.mp4, click:1, location:scroll)"),
  shape("off", 280, 60, "button(label:'Off', trigger:fade(target:lamp, mode:out, dur:0.2))"),
  shape("lamp", 280, 160),
  shape("turn", 40, 160, "button(label:'Turn', trigger:rotate(dur:6, uid:wheel))"),
  shape("ink", 40, 240, "draw(trig:manual, click:1)"),
  shape("words", 100, 240, "text(pick:'tutti', loop:0, dur:900, trig:toggle)"),
  shape("sign", 160, 240, `button(label:'Softer', trigger:text(${WORDS}))`),
  shape(
    "then",
    220,
    240,
    `button(label:'Go', trigger:stopwatch(uid:go, dur:0.2, next:"text(uid:gone, ${WORDS})"))`,
  ),
  shape("plate", 280, 240, "button(label:'Moon', trigger:image(src:moon.svg))"),
  // Drawings made by hand may do without ids.
  shape("", 100, 160, "stopwatch(uid:solo, click:1)"),
  shape("end", 160, 160, "button(label:'End', trigger:stop())"),
].join("");

let stage: Stage;
// 3000 units in 60 minutes are 50 units a minute, so the shapes hardly move from under the mouse
// while a test clicks them.
beforeEach(async () => {
  stage = await openStage();
  await writeProject(
    stage.projectsDir,
    "hands",
    {
      "score.svg": drawing(3000, 400, SHAPES),
      "images/moon.svg": drawing(40, 40, '<circle r="20"/>'),
    },
    { duration_minutes: 60 },
  );
});
afterEach(() => stage.close());
afterAll(closeBrowser);

async function enter(): Promise<Page> {
  const page = await stage.enter("hands");
  // Raw mouse clicks hit whatever lies on top. This waits until a point in the window belongs to
  // the score and not to something that covers it.
  await page.waitForFunction(() => document.elementFromPoint(900, 300)?.closest("#scoreContainer"));
  return page;
}

/**
 * Finds a shape by its id, or else by its uid within the cue. The comma in the selector keeps a
 * uid from matching a longer one, but it also means that a uid at the end of a cue is not found.
 */
const click = async (page: Page, shape: string) => {
  const [x, y] = await page.evaluate((name) => {
    const named = document.getElementById(name) ?? document.querySelector(`[data-velmora*="uid:${name},"]`);
    const box = named!.getBoundingClientRect();
    return [box.x + box.width / 2, box.y + box.height / 2] as const;
  }, shape);
  await page.mouse.click(x, y);
};

/**
 * Reads all flags in one call, so that they belong to the same moment of the page.
 */
const stateOf = (page: Page) =>
  page.evaluate(() => {
    const registry = Reflect.get(globalThis, "velmoraAnimRegistry");
    const runs = (uid: string) => {
      // A uid without an entry would leave nothing to destructure, which throws. The fallback
      // makes it count as not running.
      const { _armState, _anim, _stopped } = registry[uid]?.cfg ?? { _anim: null };
      return _armState === "running" && _anim !== null && !_stopped;
    };
    const texts = () => [...document.querySelectorAll(".cue-text-overlay")].map((text) => text.textContent);
    // Only an opacity of exactly 0 counts, so a fade that is halfway at 0.5 is not there yet.
    const isGone = (id: string) => Number(getComputedStyle(document.getElementById(id)!).opacity) === 0;
    return {
      pedal: runs("pedal"),
      chance: runs("chance"),
      veil: isGone("veil"),
      lamp: isGone("lamp"),
      metro: document.getElementById("cue-metro-pulse") !== null,
      film: document.querySelector("video") !== null,
      wheel: runs("wheel"),
      ink: document.querySelector(".velmora-draw") !== null,
      words: texts().includes("tutti"),
      plate: document.querySelector(".velmora-image .in-sight") !== null,
      watch: document.getElementById("cue-stopwatch-solo") !== null,
    };
  });

/** A device that is plugged into the page's own machine. */
const pressPedal = (page: Page) =>
  page.evaluate(() => {
    // Number 64 is the controller that the pedal's cue names. The press is followed by its release
    // with the value 0.
    const press = { kind: "cc", num: 64, ch: 1, value: 127, on: true, source: "Pedal" };
    dispatchEvent(new CustomEvent("velmora:midi-in", { detail: press }));
    dispatchEvent(new CustomEvent("velmora:midi-in", { detail: { ...press, value: 0, on: false } }));
  });

test("what a performer starts, ends and puts back on one screen happens on all", async () => {
  const [leader, other] = [await enter(), await enter()];
  // Goes through the pages one by one, with up to 20 s for each. Only the given keys are compared,
  // so a shorter list leaves the other flags open.
  const expectAll = async (pages: readonly Page[], states: object) => {
    for (const page of pages)
      await vi.waitFor(async () => expect(await stateOf(page)).toMatchObject(states), { timeout: 20_000 });
  };
  await leader.click("#toggle-button");
  // The pedal has to be armed before the press comes, or there is nothing yet for it to start.
  await other.waitForFunction("velmoraAnimRegistry.pedal.cfg._armState === 'armed'");
  // Both pages stand on one machine, and hear the same press.
  await Promise.all([pressPedal(other), pressPedal(leader)]);
  for (const shape of ["chance", "veil", "beat", "film", "off", "turn", "ink", "words", "solo", "plate"])
    await click(other, shape);
  const started = {
    pedal: true,
    chance: true,
    veil: true,
    lamp: true,
    metro: true,
    film: true,
    watch: true,
    wheel: true,
    ink: true,
    words: true,
    plate: true,
  };
  await expectAll([other, leader], started);
  // This page was not there for any of the clicks and has to learn their results on entering,
  // finished fades included.
  const late = await enter();
  await expectAll([late], started);

  await click(late, "words");
  await expectAll([late, other, leader], { ...started, words: false });

  await click(late, "end");
  const stopped = { pedal: false, chance: false, metro: false, wheel: false, plate: false };
  await expectAll([late, other, leader], stopped);
  const last = await enter();
  await expectAll([last], { ...stopped, lamp: true });
  // It stands where the others have it, and not as it waited.
  await vi.waitFor(async () => {
    // With 0 digits, toBeCloseTo allows a difference below 0.5, so 123.4 and 123.8 degrees pass.
    // Both angles are asked for at once, to be comparable if one still changes.
    const [turned, shown] = await Promise.all([last, other].map(angleOf));
    expect(turned).toBeCloseTo(shown!, 0);
  }, 20_000);

  // What a stop has ended, a hand begins anew.
  await pressPedal(last);
  await click(last, "chance");
  await expectAll([last, late, other, leader], { pedal: true, chance: true });

  // Unlike the stop, which left the lamp faded, the reset also brings back what has faded out.
  await other.click("#anim-reset-all");
  await expectAll([last, late, other, leader], { ...stopped, veil: false, lamp: false });
});

const angleOf = (page: Page) =>
  page.evaluate(() => {
    // For "rotate(123.4deg)" the slice leaves "123.4deg)", of which parseFloat takes 123.4.
    const { transform } = document.querySelector<SVGElement>(".velmora-anim-rotate:has(#pedal)")!.style;
    return Number.parseFloat(transform.slice("rotate(".length));
  });

test("the words that a button brings, at once or after something else, are one on all screens", async () => {
  const pages = [await enter(), await enter()];
  // One string for each page, with the words of its overlays joined by commas. The words
  // themselves contain none.
  const says = () =>
    Promise.all(pages.map((page) => page.locator(".cue-text-overlay").allTextContents())).then((said) =>
      said.map((words) => words.join()),
    );
  // The first button is pressed on the first page and the second on the other. Chance picks the
  // words, so the page that was pressed says what all have to show.
  for (const [count, button] of ["sign", "then"].entries()) {
    await click(pages[count]!, button);
    await expect.poll(async () => (await says())[count]!.split(",").length).toBe(count + 1);
    const words = (await says())[count];
    await expect.poll(says).toEqual(pages.map(() => words));
  }
  pages.push(await enter());
  await expect.poll(async () => new Set(await says()).size).toBe(1);

  // Whoever touches them takes them from all.
  const words = pages[1]!.locator(".cue-text-overlay");
  // Counts again after each click, as a touched word goes away and the list shrinks.
  while ((await words.count()) > 0) await words.last().click();
  await expect.poll(says).toEqual(pages.map(() => ""));
});
