import { beforeEach, expect, test, vi } from "vitest";
import { thisMoment } from "../control/oscOutput.ts";
import { runFrame } from "../core/frame.ts";
import type { CueAst } from "../parser/ast.ts";
import { handleDragPositionsResponse, handleDragSync, preProcessDrag } from "../score/dragging.ts";
import { setMotionTests } from "../score/motion.ts";
import { tellMoved } from "../score/movedElements.ts";
import { cueState } from "../state/cueState.ts";
import { measureScore, rescaleScore } from "../state/geometry.ts";
import { project } from "../state/project.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { asMet } from "../transport/jumps/eventIdentity.ts";
import { movePlayhead, relocate } from "../transport/jumps/relocate.ts";
import { teleportPlayhead } from "../transport/jumps/teleportPlayhead.ts";
import { checkCueTriggers, onCueCheck, onRegionEnd } from "./checkCueTriggers.ts";
import { defineCue, type Firing } from "./defineCue.ts";
import { registerSingleCue } from "./registerCue.ts";
import { jump, openScore, play } from "./scoreForTests.ts";

const heard: string[] = [];
const fire = (_cue: CueAst, { element }: Firing) => heard.push(element?.id ?? "");
for (const type of ["cueText", "cueOsc", "cueSynth", "cueNav", "cuePause"] as const)
  defineCue(type, { fire });
defineCue("cueRotate", {
  fire,
  unwind: ({ element }) => void heard.push(`${element.id} unwinds`),
  overtake() {},
});
onRegionEnd(({ element }) => heard.push(`${element.id} ends`));
beforeEach(() => {
  heard.length = 0;
  project.currentProject = "piece";
  Object.assign(transport, { speedMultiplier: 1, suppressCueTriggers: false });
});

function cue(id: string, x: number, width: number, text: string): string {
  return `<rect id="${id}" x="${x}" y="10" width="${width}" height="20" data-velmora="${text}"/>`;
}

function heardSince(action: () => void): string[] {
  heard.length = 0;
  action();
  return [...heard];
}

test("each element fires once when the playhead meets it, also with the text of another", async () => {
  await openScore(cue("a", 100, 50, "text(value:hi)") + cue("b", 200, 50, "text(value:hi)"));
  expect(heardSince(() => play(50, 99, 100, 130, 199, 210, 400))).toEqual(["a", "b"]);
  expect(heardSince(() => play(500, 600))).toEqual([]);
});

test("a jump fires nothing on its way, and what lies ahead of it fires again", async () => {
  await openScore(cue("a", 100, 50, "text(value:hi)") + cue("b", 300, 50, "text(value:hi)"));
  play(110);
  vi.spyOn(console, "log").mockImplementation(() => {});
  expect(teleportPlayhead(320)).toEqual({ oldX: 110, newX: 320, distance: 210 });
  vi.restoreAllMocks();
  transport._skipTriggerFrame = 0;
  expect(heardSince(() => play(330))).toEqual([]);
  expect(heardSince(() => jump(50))).toEqual([]);
  expect(heardSince(() => play(120, 310))).toEqual(["a", "b"]);
});

test("a cue right behind the place of a jump is met by the first step from there", async () => {
  await openScore(cue("a", 500, 50, "text(value:hi)") + cue("b", 400, 50, "text(value:hi)"));
  relocate({ x: 499, cause: "mark" });
  movePlayhead(502);
  heard.length = 0;
  await runFrame(performance.now());
  expect(heard).toEqual(["a"]);
});

test("a part drawn to another length meets its cues where the room does", async () => {
  await openScore(cue("a", 300, 50, "text(value:hi)"));
  play(200);
  rescaleScore({ scoreWidth: 2000, drawn: null });
  expect([transport.playheadX, cueState.cues[0]?.homeWorldX]).toEqual([400, 600]);
  expect(heardSince(() => play(590))).toEqual([]);
  expect(heardSince(() => play(610))).toEqual(["a"]);
});

test("what begins where a jump has landed is played from there, also when the page grows at its beginning", async () => {
  await openScore(cue("a", 300, 50, "text(value:hi)"));
  measureScore({ scoreWidth: 1000, drawn: { start: 0, length: 1000, breadth: 100 } });
  relocate({ x: 300, cause: "mark" });
  rescaleScore({ scoreWidth: 1500, drawn: { start: -500, length: 1500, breadth: 100 } });
  checkCueTriggers();
  expect(heardSince(() => play(801))).toEqual(["a"]);
});

test("nothing fires as music goes over the playhead in a larger drawing that waits", async () => {
  await openScore(cue("a", 300, 50, "text(value:hi)") + cue("b", 400, 5, "synth(freq:440)"));
  const saved = (scoreWidth: number, ...shapes: number[]) => ({
    scoreWidth,
    drawn: { file: "score.svg", start: 0, length: scoreWidth, breadth: 100, shapes },
  });
  measureScore(saved(1000, 300, 400));
  rescaleScore(saved(1500, 600, 700));
  play(720, 725);
  const goOn = (x: number, ...shapes: number[]) =>
    heardSince(() => [rescaleScore(saved(1500, ...shapes)), play(x)]);
  expect(goOn(730, 900, 1000)).toEqual([]);
  expect(goOn(740, 600, 700)).toEqual([]);
  expect(goOn(1010, 900, 1000)).toEqual(["a", "b"]);
});

test("what begins exactly where a jump lands is played from there, whatever the window's size", async () => {
  const x = 123.4567;
  const svg = await openScore(
    cue("a", x, 50, "text(value:hi)") +
      cue("b", x - 0.005, 50, "synth(freq:440)") +
      cue("around", x - 9, 50, "synth(freq:440)") +
      cue("back", x, 50, "nav(jump@A)") +
      cue("page", x, 50, "nav(intro)") +
      cue("rest", x, 50, "pause(dur:3)"),
  );
  for (const width of [313, 500, 777.7, 1001]) {
    Object.assign(svg.style, { width: `${width}px`, height: `${width / 10}px` });
    for (const [cause, rest] of [
      ["mark", []],
      ["cue", ["page", "rest"]],
    ] as const) {
      play(300);
      expect(heardSince(() => relocate({ x, cause }))).toEqual([]);
      expect(heardSince(() => play(x, x, x + 1))).toEqual(["b", "a", ...rest]);
    }
  }
});

test("what has led the score back to where it begins does not go round for ever", async () => {
  const x = 300;
  await openScore(
    cue("text", x, 50, "text(value:hi, next:'nav(scroll@B)')") +
      cue("rest", x, 50, "pause(dur:3)") +
      cue("note", x, 50, "synth(freq:440)"),
  );
  const landBy = (leading: string) =>
    heardSince(() => {
      asMet(leading, () => relocate({ x, cause: "cue" }));
      play(x, x, x + 1);
    });
  transport.isPlaying = true;
  play(x - 1);
  expect(heardSince(() => play(x + 0.1))).toEqual(["text", "rest", "note"]);
  expect(landBy("text cueText")).toEqual(["rest", "note"]);
  expect(landBy("rest cuePause")).toEqual(["note"]);
  // However near that one is.
  expect(landBy("end cueNav")).toEqual(["text", "rest", "note"]);
  transport.isPlaying = false;
  expect(landBy("text cueText")).toEqual(["note"]);
});

test("a first mark that is drawn over the score's edge leads back to its beginning once", async () => {
  await openScore(cue("text", -5, 50, "text(value:hi, next:'nav(scroll@A)')"));
  expect(heardSince(() => play(0, 3))).toEqual(["text"]);
  asMet("text cueText", () => relocate({ x: -5, cause: "cue" }));
  expect(heardSince(() => play(0, 3))).toEqual([]);
});

test("what begins where the score stands waits for it to play on, though another window measures that place otherwise", async () => {
  const x = 400.1;
  await openScore(cue("note", x, 50, "synth(freq:440)"));
  relocate({ x, cause: "mark" });
  expect(heardSince(() => play(x, x + 1e-9, x - 1e-9))).toEqual([]);
  expect(heardSince(() => play(x + 1))).toEqual(["note"]);
});

test("the end of the score ends what is drawn up to its last edge", async () => {
  for (const [scrollReversed, x, inside, end] of [
    [false, 900, 950, 1000],
    [true, 0, 50, 0],
  ] as const) {
    await openScore(cue("last", x, 100, "synth(freq:440)"), { scrollReversed });
    expect(heardSince(() => play(inside))).toEqual(["last"]);
    expect(heardSince(() => play(end, end))).toEqual(["last ends"]);
  }
});

test("a small correction backwards fires nothing twice", async () => {
  await openScore(cue("nav", 100, 50, "nav(scroll@A, repeats:2)") + cue("osc", 100, 5, "osc(addr:a)"));
  expect(heardSince(() => play(90, 108, 95, 101, 107))).toEqual(["nav", "osc"]);
  expect(heardSince(() => play(109, 200))).toEqual(["osc ends"]);
});

test("a sound begins with its region and ends with it, however fast the playhead passes", async () => {
  await openScore(cue("wide", 100, 100, "synth(freq:440)") + cue("thin", 300, 1, "osc(addr:a)"));
  expect(heardSince(() => play(150, 180, 250))).toEqual(["wide", "wide ends"]);
  expect(heardSince(() => play(400, 410))).toEqual(["thin", "thin ends"]);
  // Landed upon, it waits until the playhead comes in from outside.
  expect(heardSince(() => jump(150))).toEqual([]);
  expect(heardSince(() => play(250))).toEqual(["wide ends"]);
});

test("of two sounds that touch, the first ends before the second begins, whichever way it goes", async () => {
  await openScore(cue("next", 199.997, 100, "synth(freq:440)") + cue("first", 100, 100, "synth(freq:440)"));
  expect(heardSince(() => play(150, 250))).toEqual(["first", "first ends", "next"]);
  const playBack = () => {
    transport.speedMultiplier = -1;
    movePlayhead(150);
    checkCueTriggers();
  };
  expect(heardSince(playBack)).toEqual(["next ends", "first"]);
});

test("a slow page meets cues in the order of the score, and none behind a jump", async () => {
  defineCue("cueStopwatch", {
    fire() {
      heard.push("jump");
      relocate({ x: 20, cause: "cue" });
    },
  });
  await openScore(
    cue("behind", 131, 5, "text(value:hi)") +
      cue("second", 120, 5, "osc(addr:a)") +
      cue("jump", 130, 5, "stopwatch()") +
      cue("first", 110, 5, "text(value:hi)"),
  );
  expect(heardSince(() => play(100, 180))).toEqual(["first", "second", "jump"]);
});

test("an animation returns to its start when the playhead comes back before it", async () => {
  await openScore(cue("turn", 100, 50, "rotate(dur:2)") + cue("self", 100, 50, "rotate(dur:2, trig:auto)"));
  expect(heardSince(() => play(120))).toEqual(["turn"]);
  expect(heardSince(() => jump(20))).toEqual(["turn unwinds"]);
  expect(heardSince(() => play(120))).toEqual(["turn"]);
});

test("a reverse trigger fires at every pass", async () => {
  await openScore(cue("back", 100, 50, "text(value:hi, revtrig:1)") + cue("once", 100, 50, "text(value:hi)"));
  play(200);
  transport.speedMultiplier = -1;
  const backwards = heardSince(() => {
    for (const x of [160, 140, 50]) {
      transport.playheadX = x;
      checkCueTriggers();
    }
  });
  expect(backwards).toEqual(["back"]);
  expect(heardSince(() => play(120))).toEqual(["back"]);
});

test.each([
  ["a reversed score", { scrollReversed: true }, [900, 151, 149], ["a"]],
  ["a vertical score", { scrollMode: "vertical" }, [5, 9, 11], ["a"]],
] as const)("%s is met from its own side", async (_, shape, positions, expected) => {
  await openScore(cue("a", 100, 50, "text(value:hi)"), shape);
  expect(heardSince(() => play(...positions.slice(0, -1)))).toEqual([]);
  expect(heardSince(() => play(positions[positions.length - 1]!))).toEqual(expected);
});

test("a hidden cue waits, and showing it behind the playhead fires nothing", async () => {
  const svg = await openScore(cue("a", 100, 50, "text(value:hi)"));
  const element = svg.querySelector<SVGElement>("#a")!;
  element.style.display = "none";
  play(50, 60, 200);
  element.style.display = "";
  expect(heardSince(() => play(210, 220))).toEqual([]);
});

test("what is not drawn meets no playhead; shown again, it does", async () => {
  const both = (name: string, x: number) =>
    cue(`${name} text`, x, 50, "text(value:hi)") + cue(`${name} sound`, x, 50, "synth(freq:440)");
  const svg = await openScore(
    `<g style="display: none">${both("layer", 100)}</g><g visibility="hidden">${both("faint", 200)}</g>
    <defs>${both("defs", 300)}</defs><symbol>${both("symbol", 400)}</symbol>
    <clipPath>${both("clip", 500)}</clipPath>`,
  );
  expect(heardSince(() => play(50, 120, 220, 320, 420, 520))).toEqual([
    "faint text",
    "faint sound",
    "faint sound ends",
  ]);
  svg.querySelector("g")!.style.display = "";
  jump(0);
  expect(heardSince(() => play(120))).toEqual(["layer text", "layer sound"]);
});

test("behind the start screen a score plays on as it is drawn", async () => {
  const layer = (display: string, id: string) =>
    `<g display="${display}">${cue(id, 100, 50, "text(value:hi)")}</g>`;
  await openScore(layer("inline", "a") + layer("none", "b") + cue("c", 300, 50, "osc(addr:a)"));
  document.getElementById("scoreContainer")!.style.display = "none";
  expect(heardSince(() => play(50, 60, 70, 120, 310))).toEqual(["a", "c"]);
});

test("a dragged group meets the playhead where it stands, in a score of any length", async () => {
  const others = Array.from({ length: 400 }, () => cue("", 900, 5, "text(value:other)"));
  const group = `<g id="group" data-velmora="drag()">${cue("a", 100, 50, "text(value:hi)")}</g>`;
  preProcessDrag(await openScore(group + others.join("")));
  play(10);
  handleDragSync({ elementId: "group", x: -80, y: 0 });
  expect(heardSince(() => play(21))).toEqual(["a"]);
  // The room's word on where it has been all along carries it over the playhead, which is no meeting.
  jump(30);
  for (const x of [200, -80]) {
    handleDragPositionsResponse({ project: "piece", positions: { group: { x, y: 0 } } });
    expect(heardSince(() => play(31, 32))).toEqual([]);
  }
});

test("a sound goes on while its shape is redrawn around the playhead, and ends as that is taken away from there", async () => {
  const svg = await openScore(cue("a", 100, 50, "synth(freq:440)"));
  const element = svg.querySelector("#a")!;
  const redraw = (x: number) => () => {
    element.setAttribute("x", String(x));
    tellMoved({ element, isRestored: true });
    play(130);
  };
  play(90, 120);
  expect(heardSince(redraw(110))).toEqual([]);
  expect(heardSince(redraw(300))).toEqual(["a ends"]);
  expect(heardSince(redraw(110))).toEqual([]);
});

test("a group meets the playhead where it was drawn, wherever its members are by then", async () => {
  const svg = await openScore(
    `<g id="group" data-velmora="text(value:hi)"><g class="velmora-anim"><rect x="100" y="10" width="20" height="20"/></g></g>`,
  );
  setMotionTests({ around: () => false, within: ({ id }) => id === "group" });
  const member = svg.querySelector<SVGGElement>("#group > g")!;
  member.style.transform = "translate(200px)";
  expect(heardSince(() => play(50, 60, 99))).toEqual([]);
  expect(heardSince(() => play(101))).toEqual(["group"]);
  // As if its cue had just been written.
  registerSingleCue(member.parentElement);
  jump(50);
  expect(heardSince(() => play(99, 101))).toEqual(["group"]);
  expect(member.style.transform).toBe("translate(200px)");
  setMotionTests({ around: () => false, within: () => false });
});

test("a resized window and a moved element change nothing but the element's place", async () => {
  const svg = await openScore(cue("a", 100, 50, "text(value:hi)"));
  play(90);
  Object.assign(svg.style, { width: "1700px", height: "170px" });
  expect(heardSince(() => play(95, 99))).toEqual([]);
  svg.querySelector("#a")!.setAttribute("x", "400");
  await runFrame(performance.now());
  expect(heardSince(() => play(99.5, 150, 399))).toEqual([]);
  expect(heardSince(() => play(401))).toEqual(["a"]);
});

test("a listener that fails keeps none of the cues from firing, ending and returning to their start", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  let isBroken = true;
  const fail = () => {
    if (isBroken) throw new Error("broken");
  };
  defineCue("cueExt", { fire: () => Promise.reject(new Error("broken")) });
  onCueCheck(fail);
  onRegionEnd(fail);
  defineCue("cueFade", { unwind: () => void fail(), overtake: fail });
  await openScore(
    cue("broken", 100, 50, "ext(fn:x)") +
      cue("a", 100, 50, "text(value:hi)") +
      cue("dark", 100, 50, "fade(dur:2)") +
      cue("turn", 100, 50, "rotate(dur:2)") +
      cue("one", 200, 50, "synth(freq:440)") +
      cue("other", 200, 50, "synth(freq:550)"),
  );
  expect(heardSince(() => play(120, 220, 300))).toEqual([
    "a",
    "turn",
    "one",
    "other",
    "one ends",
    "other ends",
  ]);
  expect(heardSince(() => jump(20))).toEqual(["turn unwinds"]);
  isBroken = false;
  vi.restoreAllMocks();
});

test("what a late frame meets is told by its own name, also after a delay", async () => {
  const told: unknown[] = [];
  defineCue("cueMidi", { fire: () => told.push(thisMoment().event) });
  await openScore(cue("a", 100, 20, "midi(note:60)") + cue("b", 200, 20, "midi(note:61, tdelay:0.01)"));
  play(50, 340);
  const [first, second] = [{ cue: "a cueMidi" }, { cue: "b cueMidi", step: ">waited" }];
  await expect.poll(() => told).toMatchObject([first, second]);
});
