/*
 * Draws notations into a real page, moves the playhead or sends pointer events, and reads which
 * notes have sent OSC. `open` mounts a score around a host element, `draw` renders a cue there and
 * takes the first, silent look, and `heard` empties the list that the mocked `sendOSC` fills.
 * Playhead, edit mode, saved edits and that list outlive a test, so they are put back before the
 * next one. Whoever sets the playhead by hand must call `checkNotationNoteTriggers` before
 * listening.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Message } from "../../../common/messages.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import type { CueParams } from "../../parser/ast.ts";
import { cleanupDrag, handleDragSync, preProcessDrag } from "../../score/dragging.ts";
import { mountScore, shapeScore } from "../../score/mountScore.ts";
import { parseScore } from "../../score/parseScore.ts";
import type { ScrollDirection } from "../../score/scoreShape.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { relocate } from "../../transport/jumps/relocate.ts";
import { setNotationMode } from "./edit/editMode.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import "../pinCues.ts";
import "./notationCue.ts";
import { renderNotationCue, renderNotationSystemCue } from "./renderNotation.ts";
import { savedEdits } from "./savedEdits.ts";

/**
 * Vitest lifts `vi.mock` above the imports, so the list its factory uses has to be hoisted too.
 */
const sent = vi.hoisted((): Message<"osc_trigger">[] => []);
vi.mock("../../control/oscOutput.ts", () => ({
  sendOSC: (message: Message<"osc_trigger">) => sent.push(message),
}));

const HOST = '<rect id="h1" x="120" y="40" width="10" height="10" fill="none"/>';

/**
 * The long side of the score, 2000 units, lies along the scroll axis; playhead positions in the
 * tests are counted on it, also when the score runs vertically.
 */
async function open(drawing: string, direction: ScrollDirection = "ltr"): Promise<Element> {
  document.body.innerHTML = '<div id="scoreContainer"></div>';
  const [width, height] = direction === "ttb" || direction === "btu" ? [400, 2000] : [2000, 400];
  const size = `viewBox="0 0 ${width} ${height}" width="${width}" height="${height}"`;
  const text = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${drawing}</svg>`;
  shapeScore(mountScore(document.getElementById("scoreContainer")!, parseScore(text)), direction);
  return document.getElementById("h1")!;
}

function draw(host: Element, params: CueParams): SVGGElement[] {
  renderNotationCue(host, { params });
  // The first look after a drawing only records which notes lie behind the playhead. Without it,
  // the first move of a test would count as that look, and the notes it passes would stay silent.
  checkNotationNoteTriggers();
  return [...document.querySelectorAll<SVGGElement>(".notation-note")];
}

/** The first argument of each message since the last call: in a single stave, the note's index. */
const heard = () => sent.splice(0).map(({ args }) => args[0]);

// `heard` is called here for its side effect: it throws away what an earlier test has sent.
beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  heard();
  transport.playheadX = 0;
  setNotationMode(null);
  savedEdits._notationPositions = undefined;
});

test.each([
  "notation(pitch:'~C4 ~D4', pin:9)",
  "notation(pitch:'~C4 ~D4') pin(9)",
  "pin(9) notation(pitch:'~C4')",
])("%s: the staff stays with its element", async (cue) => {
  replaceDrawingScope(makeScope());
  await openScore(`<rect id="h1" data-velmora="${cue}" x="295" width="10" height="10"/>`);
  transport.isPlaying = true;
  // Measured on the screen, not in the score: the staff has to stand still in the window while the
  // playhead goes on from 310 to 400.
  const left = () => document.querySelector("[data-notation-uid] .notation-note")!.getBoundingClientRect().x;
  play(290, 310);
  const before = left();
  play(400);
  transport.isPlaying = false;
  expect(left()).toBeCloseTo(before);
});

// In the second case the corner is 2 × 120 + 5 = 245 and 2 × 40 + 6 = 86. The scale moves the
// corner, but the staff takes only a translation from it.
test.each<[string, string, string]>([
  ["at its own corner, even without a visible box", '<rect id="h1" x="120" y="40"/>', "translate(120, 40)"],
  [
    "at the corner that its transform gives it",
    '<rect id="h1" x="120" y="40" width="9" height="9" transform="translate(5 6) scale(2)"/>',
    "translate(245, 86)",
  ],
])("the drawing stands behind its element, %s", async (_, drawing, transform) => {
  const host = await open(drawing);
  draw(host, { pitches: "~C4 ~D4 ~E4" });
  // Drawn twice on purpose: the second drawing must replace the first, and the made-up name, from
  // the id and the three pitches, must come out the same.
  draw(host, { pitches: "~C4 ~D4 ~E4" });
  const groups = document.querySelectorAll("g[data-notation-uid]");
  expect(groups).toHaveLength(1);
  expect(groups[0]).toBe(host.nextElementSibling);
  expect(groups[0]!.getAttribute("transform")).toBe(transform);
  expect(groups[0]!.getAttribute("data-notation-uid")).toBe("notation_h1_3");
});

test("a notation moves with its element, which may have been dragged before", async () => {
  const host = await open(
    '<rect id="h1" data-velmora="drag()" x="120" y="40" width="9" height="9" transform="translate(5 6)"/>',
  );
  preProcessDrag(document.getElementById("score")!);
  // The drag comes before the drawing, so the corner has to be found without it: 120 + 5 and 40 +
  // 6. The 30 units stand in front as a translation of their own, which `cleanupDrag` can take off
  // again.
  handleDragSync({ elementId: "h1", x: 30, y: 0 });
  draw(host, { pitches: "~C4" });
  const group = host.nextElementSibling!;
  expect(group.getAttribute("transform")).toBe("translate(30, 0) translate(125, 46)");
  cleanupDrag();
  expect(group.getAttribute("transform")).toBe("translate(125, 46)");
});

// Only the first text is a readable notation and replaces the three pitches with its two. A broken
// text and a cue of another type both leave the cue's own notes standing.
test.each([
  ["notation(pitches:'~G4 ~A4')", 2],
  ["notation(pitches:'~G4", 3],
  ["rotate(90)", 3],
])("saved cue text %s gives %i notes", async (dslOverride, count) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  savedEdits._notationPositions = { staffA: { dslOverride } };
  expect(draw(await open(HOST), { uid: "staffA", pitches: "~C4 ~D4 ~E4" })).toHaveLength(count);
});

test.each<[ScrollDirection, number, number, number]>([
  ["ltr", 100, 1000, 1],
  ["rtl", 1900, 100, -1],
])(
  "on a score that runs %s, each note plays as the playhead passes it",
  async (direction, before, after, forward) => {
    const host = await open('<rect id="h1" x="300" y="200" width="10" height="10"/>', direction);
    // Nobody can read `~H4` as a pitch: its head is drawn but not armed. The notes around it keep
    // the numbers 0 and 2.
    const notes = draw(host, { pitches: "~C4 ~H4 ~C6" });
    const passing = (x: number) => {
      transport.playheadX = x;
      checkNotationNoteTriggers();
      return heard();
    };
    const box = notes[2]!.getBoundingClientRect();
    const score = document.getElementById("score")!.getBoundingClientRect();
    // Middle of the last head, turned from screen pixels into the 2000 units of the score, so that
    // the test needs no knowledge of the engraving.
    const place = ((box.left + box.right) / 2 - score.left) * (2000 / score.width);

    expect(passing(before)).toEqual([]);
    // One unit short of the head and one unit beyond it, in the direction of travel; on a score
    // that runs from right to left, that is place + 1 and then place - 1.
    expect(passing(place - forward)).not.toContain(2);
    expect(passing(place + forward)).toContain(2);
    expect(passing(after)).not.toContain(2);
    // Going back plays nothing but arms both notes again. The next look passes them together, and
    // they come in the order of the notation even where the playhead met the last one first.
    expect(passing(before)).toEqual([]);
    expect(passing(after)).toEqual([0, 2]);
  },
);

test.each<[ScrollDirection, number, number]>([
  ["ttb", 10, 1000],
  ["btu", 1900, 10],
])(
  "on a score that runs %s, notes play one after the other as they are read",
  async (direction, from, to) => {
    const host = await open('<rect id="h1" x="300" y="200" width="10" height="10"/>', direction);
    // The heights go up and down, and two notes share one: if height decided, notes 0 and 2 would
    // sound together. One look for each unit of the way shows that they are spread by reading
    // order.
    draw(host, { pitches: "~C4 ~C6 ~C4 ~G5" });
    const steps: unknown[][] = [];
    for (let x = from; Math.sign(to - from) * (to - x) >= 0; x += Math.sign(to - from)) {
      transport.playheadX = x;
      checkNotationNoteTriggers();
      const now = heard();
      if (now.length > 0) steps.push(now);
    }
    expect(steps).toEqual([[0], [1], [2], [3]]);
  },
);

test("a jump over notes plays none of them, and those ahead play when they are reached", async () => {
  draw(await open('<rect id="h1" x="300" y="200" width="10" height="10"/>'), { pitches: "~C4 ~D4" });
  // Landing beyond the notes marks them as passed, so the look that follows finds nothing new.
  // Landing at 100 marks them as ahead, and only then does the move to 1500 play them.
  relocate({ x: 1500, cause: "mark" });
  checkNotationNoteTriggers();
  expect(heard()).toEqual([]);
  relocate({ x: 100, cause: "mark" });
  checkNotationNoteTriggers();
  transport.playheadX = 1500;
  checkNotationNoteTriggers();
  expect(heard()).toEqual([0, 1]);
});

test("the notes of a hidden layer stay silent", async () => {
  draw(await open(`<g display="none">${HOST}</g>`), { pitches: "~C4 ~D4" });
  transport.playheadX = 1500;
  checkNotationNoteTriggers();
  expect(heard()).toEqual([]);
});

test("a press plays a note once, its click not again; a click alone plays it too", async () => {
  const [note] = draw(await open(HOST), { pitches: "~C4" });
  // The events start at a child of the note, since `noteAt` has to find the note from whatever
  // part of it was hit.
  const head = note!.lastElementChild!;
  const act = (type: string) =>
    head.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, button: 0 }));
  act("pointerdown");
  act("click");
  expect(heard()).toEqual([0]);
  expect(note!.classList).toContain("notation-note-fired");
  // The earlier click has used up the press, so this one stands alone and plays through the note's
  // own listener.
  act("click");
  expect(heard()).toEqual([0]);
  setNotationMode("edit");
  act("pointerdown");
  act("click");
  expect(heard()).toEqual([]);
});

test("with clicks switched off, only the playhead plays the notes", async () => {
  const [note] = draw(await open(HOST), { pitches: "~C4", click: 0 });
  note!.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  note!.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(heard()).toEqual([]);
  transport.playheadX = 2000;
  checkNotationNoteTriggers();
  expect(heard()).toEqual([0]);
});

test("each gliss is sent when the playhead passes its first note, also for a silent note", async () => {
  // The saved default silences the note for the playhead, so the only message left is the gliss,
  // whose first argument is its id.
  savedEdits._notationPositions = {
    staffA: { oscPlayheadDefault: false, glisses: [{ id: "g", from: { index: 0 }, to: { index: 1 } }] },
  };
  draw(await open(HOST), { uid: "staffA", pitches: "~C4 ~C5" });
  transport.playheadX = 2000;
  checkNotationNoteTriggers();
  expect(heard()).toEqual(["g"]);
});

test("a system keeps edits and addresses for each of its staves", async () => {
  savedEdits._notationPositions = {
    piano: { stave_0: { extentX: 40 }, stave_1: { extentX: 90, noteOffsets: { 0: 25 } } },
  };
  renderNotationSystemCue(await open(HOST), {
    uid: "piano",
    oscaddr: "/sys/{s}/{i}",
    staves: [{ pitches: ["~C5"] }, { pitches: ["~C3"] }],
  });
  checkNotationNoteTriggers();
  const [upper, lower] = [...document.querySelectorAll(".notation-note")].map((note) =>
    Number(note.getAttribute("data-cx")),
  );
  // The staves have one note each, and the offset of 25 is saved for the lower one alone; the
  // different extents do not shift the first note.
  expect(lower! - upper!).toBeCloseTo(25);
  transport.playheadX = 2000;
  checkNotationNoteTriggers();
  expect(sent.map(({ addr }) => addr)).toEqual(["/sys/0/0", "/sys/1/0"]);
});
