import { readdir, readFile } from "node:fs/promises";
import type { ConsoleMessage } from "playwright-core";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { closeBrowser, drawing, openStage, type Stage, writeProject } from "./stage.ts";

let stage: Stage;
beforeEach(async () => {
  stage = await openStage();
});
afterEach(() => stage.close());
afterAll(closeBrowser);

/** Whoever presses Play hears something within so many seconds. */
const SILENCE = 2;
/** In units of a drawing 800 high. As much lies after the last cue: from there on a wide window shows the end of the drawing, and scrolls no further. */
const END = 1000;
/** Where the words stand that greet who opens a demo, in the same units. */
const OPENING = 140;
/** What is heard, or seen for a moment. Animations of these demos wait for no playhead, or are met later. */
const PLAYED = "/^cue(Audio|Synth|Osc|Midi|Text|Video|Metronome|Page|Speed)/";

interface Found {
  /** Left edges of what the playhead plays, in units of the drawing. */
  readonly lefts: number[];
  readonly width: number;
  readonly unitsPerSecond: number;
  readonly withoutId: string[];
  readonly lostNames: string[];
  readonly cutOff: string[];
  /** "The score needs a look" */
  readonly notice: string | undefined;
}

const isComplaint = (message: ConsoleMessage) => ["error", "warning"].includes(message.type());

/** The mistakes in its cues have been told, if there are any. */
const isLookedThrough = (message: ConsoleMessage) => message.text().startsWith("[score] Looked");

/** Extensions arrive after the score, and their cues ask for them meanwhile. */
const isExpected = (text: string) => text.startsWith("[Extensions]");

test("every demo opens whole on a phone, begins at once, and has played all before it stops scrolling", async () => {
  const demos = (await readdir("scores")).filter((name) => name.startsWith("demo-"));
  const page = await stage.open("", { width: 390, height: 844, isPhone: true });
  const problems: string[] = [];
  let demo = "";
  page.on("console", (message) => {
    if (isComplaint(message) && !isExpected(message.text())) problems.push(`${demo}: ${message.text()}`);
  });
  page.on("pageerror", (error) => problems.push(`${demo}: ${error}`));

  for (demo of demos) {
    const looked = page.waitForEvent("console", isLookedThrough);
    await page.goto(`${stage.address}?project=${demo}`);
    await page.waitForFunction("window._projectLoaded && window.cues?.length > 0");
    await looked;
    const { lefts, width, unitsPerSecond, withoutId, lostNames, cutOff, notice } =
      await page.evaluate<Found>(`(async () => {
      const { getUnresolvedRefs } = await import("/client/refs.js");
      const score = document.querySelector("#scoreContainer svg");
      const toDrawing = score.getScreenCTM().inverse();
      const left = ({ element }) => {
        const { x, y } = element.getBoundingClientRect();
        return new DOMPoint(x, y).matrixTransform(toDrawing).x;
      };
      const source = await (await fetch("/scores/${demo}/score.svg")).text();
      const drawing = new DOMParser().parseFromString(source, "image/svg+xml");
      const carriers = [...drawing.querySelectorAll("[data-velmora]")];
      return {
        lefts: cues.filter(({ ast }) => ${PLAYED}.test(ast.type)).map(left),
        width: score.viewBox.baseVal.width,
        unitsPerSecond: (score.viewBox.baseVal.width / duration) * 1000,
        withoutId: carriers.filter(({ id }) => !id).map((element) => element.getAttribute("data-velmora")),
        lostNames: getUnresolvedRefs().map(({ name }) => name),
        cutOff: [...score.querySelectorAll("text")]
          .filter((text) => left({ element: text }) < ${OPENING})
          .filter((text) => text.getBoundingClientRect().right > innerWidth)
          .map((text) => text.textContent),
        notice: document.querySelector("#velmora-notice .notice-message")?.textContent,
      };
    })()`);
    const silence = Math.min(...lefts) / unitsPerSecond;
    if (silence > SILENCE) problems.push(`${demo}: begins after ${silence.toFixed(1)} seconds`);
    if (Math.max(...lefts) > width - END)
      problems.push(`${demo}: still begins at ${Math.round(Math.max(...lefts))}`);
    for (const words of cutOff) problems.push(`${demo}: the window cuts off "${words}"`);
    for (const cue of withoutId) problems.push(`${demo}: no id on ${cue}`);
    for (const name of lostNames) problems.push(`${demo}: ${name} names nothing`);
    if (notice?.includes("a look")) problems.push(`${demo}: ${notice}`);
  }
  expect(problems).toEqual([]);
}, 180_000);

/** What an example names stands in the composer's own drawing. */
const isNotDrawn = (text: string) =>
  /there is no (?:shape|line) called|names nothing in this score/.test(text);

test("a composer who takes over the help's examples is told of nothing but what is not drawn yet", async () => {
  const pages = (await readdir("public/docs/src", { recursive: true })).filter((file) =>
    file.endsWith(".md"),
  );
  const texts = await Promise.all(pages.map((file) => readFile(`public/docs/src/${file}`, "utf8")));
  const examples = texts.flatMap((text) =>
    [...text.matchAll(/^```cue\n(.*?)\n```$/gms)].map(([, cue]) => cue!),
  );
  const shapes = examples.map((cue, index) => {
    const written = cue.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");
    return `<g data-velmora="${written}"><path d="M${index * 50} 50h40v40h-40z"/></g>`;
  });
  await writeProject(stage.projectsDir, "help", {
    "score.svg": drawing(examples.length * 50, 200, shapes.join("")),
  });
  const page = await stage.open("");
  const told: string[] = [];
  page.on("console", (message) => {
    const text = message.text();
    if (isComplaint(message) && /^\[(?:score|refs|assignCues|CueDSL)\]/.test(text)) told.push(text);
  });
  const looked = page.waitForEvent("console", isLookedThrough);
  await page.goto(`${stage.address}?project=help`);
  await looked;
  expect(told.filter(isNotDrawn)).not.toEqual([]);
  expect(told.filter((text) => !isNotDrawn(text))).toEqual([]);
});
