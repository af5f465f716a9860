import { beforeEach, expect, test, vi } from "vitest";
import type { CueEntry } from "../state/cueState.ts";
import { defineCue } from "./defineCue.ts";
import { assignCues } from "./scanCues.ts";
import { onAnyCueFound } from "./scanHooks.ts";

let drawing: Element;
beforeEach(() => {
  document.body.innerHTML = "<svg></svg>";
  drawing = document.querySelector("svg")!;
});

/** Draws one element for each text; a text that begins "id=" stands in the id. */
async function scan(...texts: string[]): Promise<CueEntry[]> {
  for (const text of texts) {
    const element = drawing.appendChild(document.createElementNS("http://www.w3.org/2000/svg", "rect"));
    if (text.startsWith("id=")) element.id = text.slice(3);
    else element.setAttribute("data-velmora", text);
  }
  return assignCues(drawing);
}

test.each([
  ["a compound text", "audio(src:bell.wav), rotate(dur:2)-3", ["audio(src:bell.wav)", "rotate(dur:2)"]],
  ["older scores' ids", "id=rotate(dur:2)", ["rotate(dur:2)"]],
  ["a speed marker", "speed(1.5)", []],
  ["a speed ramp", "speed(1.5, dur:edge)", ["speed(1.5, dur:edge)"]],
  ["a speed cue", "speed(value:2)", ["speed(value:2)"]],
  ["what another cue starts", "text(value:a, trig:Manual) osc(addr:a, trig:none)", []],
  ["what an object fires", "synth(freq:440, trig:mover)", []],
  [
    "what starts by itself",
    "zoom(scale:2, trig:auto) rotate(dur:2, trig:auto)",
    ["rotate(dur:2, trig:auto)"],
  ],
  ["a button", "button(label:go, trigger:stop)", []],
  ["what is no cue", "hello(there) text value", []],
])("the playhead's list holds what it fires: %s", async (_, text, ids) => {
  expect((await scan(text)).map(({ id }) => id)).toEqual(ids);
});

test("elements with the same text keep apart, and a second scan adds nothing", async () => {
  const list = await scan("text(pick:a)", "text(pick:a) text(pick:a)", "text(value:b)");
  expect(list.map(({ key }) => key)).toEqual(["text(pick:a)", "text(pick:a)#2", "text(value:b)"]);
  expect(await assignCues(drawing, list)).toBe(list);
  expect(list).toHaveLength(3);
});

test("a text that does not parse is named with its element and place, and its neighbours count", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const list = await scan("text(pick:a) rotate(dur::2) text(value:b)");
  expect(list.map(({ id }) => id)).toEqual(["text(pick:a)", "text(value:b)"]);
  expect(warn.mock.calls.join()).toMatch(/a rectangle: .*at character 12: rotate\(dur:▸:2\)/);
  vi.restoreAllMocks();
});

test("a misspelt cue is named, and what expands the drawing is none", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await scan("oscc(addr:a)", "osc(addr:a) rotat(2)", "id=rotat(dur:2)", "id=Layer (2)", "use(a) osc(addr:a)");
  expect(warn.mock.calls.flat()).toEqual([
    '[assignCues] Parse failed: a rectangle: no cue begins like "oscc(addr:a)". Do you mean “osc”?',
    '[assignCues] Parse failed: a rectangle: no cue begins like "rotat(2)". Do you mean “rotate”?',
    '[assignCues] Parse failed: the rectangle “rotat(dur:2)”: no cue begins like "rotat(dur:2)". Do you mean “rotate”?',
  ]);
  vi.restoreAllMocks();
});

test("a kind may take its cues, and nobody waits for those that are slow to show", async () => {
  const found: string[] = [];
  defineCue("cueNotation", {
    found({ expression }) {
      found.push(expression);
      return "taken";
    },
  });
  onAnyCueFound(({ expression }) => {
    found.push(`any ${expression}`);
    return undefined;
  });
  defineCue("cueVideo", {
    prime: () => new Promise(() => {}),
  });
  defineCue("cueText", { prime: () => Promise.reject(new Error("no such file")) });
  vi.spyOn(console, "error").mockImplementation(() => {});
  const list = await scan("notation(pitches:c4)", "text(pick:a, trig:manual)", "video(src:a.mp4)");
  expect([found, list.length]).toEqual([
    ["notation(pitches:c4)", "any text(pick:a, trig:manual)", "any video(src:a.mp4)"],
    1,
  ]);
  vi.restoreAllMocks();
});
