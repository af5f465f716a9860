/*
 * Drives the ink in a real browser, from pointer and key events to the list of annotations, the
 * messages sent and the paths in the overlay. The page is set up once, at the top; before each
 * test a new project is opened with an empty list, the pen in the hand and no messages noted.
 * Tests that need earlier ink call write, whose three strokes give the numbers that they expect.
 * Changes to the list reach the drawing with a frame, hence the calls of runFrame before paths are
 * looked at.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { wireActionButtons } from "../../desk/actions/actionButton.ts";
import { TOOLS } from "../../desk/actions/tools.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { placeScore } from "../../score/placeScore.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { annotations, type Stroke } from "../annotations.ts";
import { watchEditKeys } from "../editActs.ts";
import { initEditMode, isEditing, setEditMode } from "../editMode.ts";
import { inkOverlay, pathOf } from "./drawnStrokes.ts";
import { initDrawing } from "./ink.ts";
import { toggleShareDrawing } from "./pen.ts";
import { inkTool, takeInkTool } from "./tools.ts";

const told = openLineForTests();
const buttons = ["annotation-toggle", "audio-object-toggle", "draw-toggle"].map((id) => {
  const button = document.createElement("button");
  button.id = id;
  return button;
});
document.body.append(...buttons);
initEditMode();
initDrawing();
watchEditKeys();
wireActionButtons([TOOLS.annotations, TOOLS.audioObjects, TOOLS.draw]);
const look = document.createElement("link");
Object.assign(look, { rel: "stylesheet", href: "/client/pages/score/styles/contributions.css" });
document.head.append(look);
// Presses look for their target with elementFromPoint, which depends on the styles. The listener
// is not too late: the load event comes in a later task than the append.
await new Promise((loaded) => look.addEventListener("load", loaded));

type Place = readonly [x: number, y: number];

const strokes = () => annotations.items() as readonly Stroke[];
const pointsOf = (stroke: Stroke | undefined) => stroke?.stroke.points.map(({ x, y, p }) => [x, y, p]);

/** A pointer at places in units of the drawing, two of which are one px. */
function pointer(type: string, [x, y]: Place, more: PointerEventInit = {}): void {
  // The place [100, 20] lies 50 px to the right of the overlay's corner and 10 px below it.
  const { left, top } = inkOverlay.getBoundingClientRect();
  const place = { clientX: left + x / 2, clientY: top + y / 2 };
  // The event starts at the uppermost element, as a real press would, and bubbles from there.
  // Outside the window there is no such element, and the overlay gets it.
  const target = document.elementFromPoint(place.clientX, place.clientY) ?? inkOverlay;
  target.dispatchEvent(new PointerEvent(type, { pointerId: 1, bubbles: true, ...place, ...more }));
}

/**
 * Needs at least one place. The last one gets both a move and the release, unless it is also the
 * first.
 */
function drag(places: readonly Place[], more: PointerEventInit = {}): void {
  pointer("pointerdown", places[0]!, more);
  for (const place of places.slice(1)) pointer("pointermove", place, more);
  pointer("pointerup", places.at(-1)!, more);
}

/**
 * True if the page has answered the key: dispatchEvent returns false once a listener has called
 * preventDefault, which works on cancelable events alone.
 */
function key(name: string, more: KeyboardEventInit = {}): boolean {
  return !document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: name, bubbles: true, cancelable: true, ...more }),
  );
}

let visit = 0;
beforeEach(async () => {
  project.currentProject = `hall ${++visit}`;
  await reachMoment("opening");
  const drawing = await openScore("");
  drawing.parentElement!.className = "velmora-score-inner";
  // After the drawing is there, since handyUnit.ts measures it at this moment.
  await reachMoment("drawn");
  handleSocketMessage(
    JSON.stringify({ type: "annotation_list_response", project: project.currentProject, items: [] }),
  );
  await runFrame(0);
  toggleShareDrawing(true);
  takeInkTool("draw");
  // Last, so that nothing sent while setting up is counted in a test.
  told.length = 0;
});

test("keeps what a pen has drawn, but for places that say nothing new", () => {
  drag(
    [
      [100, 20],
      [100.6, 20],
      [102, 20],
      [110, 24],
    ],
    { pressure: 0.75 },
  );
  // Half a unit is a quarter of a px, so this press never leaves its first place, and no stroke
  // comes of it.
  drag([
    [300, 20],
    [300.5, 20],
  ]);
  expect(strokes().map(pointsOf)).toEqual([
    [
      [100, 20, 0.75],
      [102, 20, 0.75],
      [110, 24, 0.75],
    ],
  ]);
  // The arrays must be of equal length, so this also says that the second press sent nothing.
  expect(told).toMatchObject([
    { type: "annotation_add", item: { kind: "stroke", anchor: { mode: "scroll" } } },
  ]);
});

test("writes beside the drawing as well, where half the screen lies at the start", () => {
  drag([
    [20, 150],
    [60, 150],
  ]);
  // These events name no pressure, which a PointerEvent reports as 0; the ink is to keep 0.5 for
  // it.
  expect(pointsOf(strokes()[0])).toEqual([
    [20, 150, 0.5],
    [60, 150, 0.5],
  ]);
});

test("follows a pen closely where a unit is many px", () => {
  const { style } = document.getElementById("score")!;
  Object.assign(style, { width: "10000px", height: "1000px" });
  placeScore({ resized: true });
  const { left, top } = inkOverlay.getBoundingClientRect();
  // Not by way of the pointer helper, which counts on two units to a px. Here one unit is 10 px.
  for (const [type, x] of [
    ["down", 100],
    ["move", 101],
    ["move", 103],
    ["up", 103],
  ] as const) {
    const place = { clientX: left + x, clientY: top + 50 };
    inkOverlay.dispatchEvent(new PointerEvent(`pointer${type}`, { pointerId: 1, bubbles: true, ...place }));
  }
  // 101 px would be 10.1 and says nothing new, while 103 px gives 10.3. These 0.3 units are kept
  // though the first test drops 0.6, because here they are 3 px and there less than one.
  expect(strokes().map(pointsOf)).toEqual([
    [
      [10, 5, 0.5],
      [10.3, 5, 0.5],
    ],
  ]);
});

test("draws on in peace while others change the score", async () => {
  pointer("pointerdown", [100, 20]);
  pointer("pointermove", [140, 20]);
  const [path] = inkOverlay.querySelectorAll("path");
  annotations.put({ ...aStroke, id: "theirs" });
  await runFrame(0);
  expect(path!.isConnected).toBe(true);
  pointer("pointerup", [140, 20]);
  await runFrame(0);
  expect(inkOverlay.querySelectorAll("path")).toHaveLength(2);
  // The stroke of the others came into the list first, so the pen's is at 1. It must keep the very
  // path that was drawn under the pen, not get a second one.
  expect(pathOf(strokes()[1]!.id)).toBe(path);
});

test("draws nothing with the hand that holds a pen", () => {
  const hand = { pointerId: 2, pointerType: "touch" };
  const pen = { pointerId: 3, pointerType: "pen" };
  pointer("pointerdown", [300, 80], hand);
  pointer("pointermove", [310, 80], hand);
  pointer("pointerdown", [100, 20], pen);
  pointer("pointerdown", [320, 80], { ...hand, pointerId: 4 });
  pointer("pointermove", [330, 80], { ...hand, pointerId: 4 });
  pointer("pointermove", [110, 20], pen);
  // The pen is lifted far from its last move, and that place must not become a point of the line.
  for (const { pointerId } of [hand, pen, { pointerId: 4 }]) pointer("pointerup", [330, 80], { pointerId });
  expect(strokes().map(pointsOf)).toEqual([
    [
      [100, 20, 0.5],
      [110, 20, 0.5],
    ],
  ]);
  // The line that the hand had begun before the pen came down must be gone from the overlay, too.
  expect(inkOverlay.querySelectorAll("path")).toHaveLength(1);
});

const aStroke: Stroke = {
  id: "a",
  kind: "stroke",
  text: "",
  scope: "shared",
  createdAt: 1,
  updatedAt: 1,
  anchor: { mode: "scroll" },
  placement: { space: "score" },
  stroke: {
    points: [
      { x: 100, y: 50, p: 0.5 },
      { x: 130, y: 50, p: 0.5 },
    ],
    color: "#ff4444",
    width: 3,
    opacity: 1,
    groupId: "word",
  },
};
/**
 * "a" and "b" are one group, "word", of which "b" is private and a single dot. "other" is a group
 * of its own, far to the right, to show what must stay untouched.
 */
const written = [
  aStroke,
  { ...aStroke, id: "b", scope: "local", stroke: { ...aStroke.stroke, points: [{ x: 120, y: 70, p: 0.5 }] } },
  {
    ...aStroke,
    id: "other",
    stroke: { ...aStroke.stroke, groupId: "arrow", points: [{ x: 400, y: 50, p: 0.5 }] },
  },
] as const satisfies readonly Stroke[];

async function write(): Promise<void> {
  for (const stroke of written) annotations.put(stroke);
  await runFrame(0);
  told.length = 0;
}

test("writes over the letter that the pen is at, and moves earlier ink, while notes can be edited", async () => {
  await write();
  setEditMode(true);
  // After the edit mode, as a change of that puts the pen down.
  takeInkTool("draw");
  const bar: Place[] = [
    [250, 20],
    [250, 80],
  ];
  drag(bar);
  await runFrame(0);
  // Begins on the bar just drawn. That belongs to the group still being written, so a new stroke
  // starts and the bar stays.
  drag([
    [250, 50],
    [280, 50],
  ]);
  // Begins on "a", of an earlier group, so "a" and "b" are both carried 10 units down.
  drag([
    [110, 50],
    [110, 60],
  ]);
  setEditMode(false);
  expect(strokes().map((stroke) => pointsOf(stroke)![0]!.slice(0, 2))).toEqual([
    [100, 60],
    [120, 80],
    [400, 50],
    [250, 20],
    [250, 50],
  ]);
});

test("keeps a line of many minutes in parts that the server takes", () => {
  // x goes to and fro between 100 and 102, so that each place is far enough from the one before to
  // be kept.
  const places = Array.from({ length: 25_000 }, (_, at): Place => [100 + (at % 2) * 2, 20]);
  pointer("pointerdown", places[0]!);
  const samples = places.map(([x, y]) => {
    const { left, top } = inkOverlay.getBoundingClientRect();
    return new PointerEvent("pointermove", { pointerId: 1, clientX: left + x / 2, clientY: top + y / 2 });
  });
  const move = new PointerEvent("pointermove", { pointerId: 1, bubbles: true });
  // One move hands over all the samples, as a browser does with those it has gathered between two
  // events.
  vi.spyOn(move, "getCoalescedEvents").mockReturnValue(samples);
  inkOverlay.dispatchEvent(move);
  pointer("pointerup", places.at(-1)!);
  const parts = strokes().map(({ stroke }) => stroke.points);
  // Together 25,002 points for 25,000 places: the second and the third part each begin with the
  // last point of the part before, so the line has no gaps.
  expect(parts.map((points) => points.length)).toEqual([10_001, 10_001, 5000]);
  expect(parts[1]![0]).toEqual(parts[0]!.at(-1));
});

test("moves what was drawn in one go together, by a unit or more", async () => {
  await write();
  takeInkTool("select");
  drag([
    [110, 50],
    [110.8, 50],
  ]);
  // 0.8 units are below the threshold of 1, so this is a tap: it chooses the group and changes
  // nothing in the list.
  expect(told).toEqual([]);
  drag([
    [110, 50],
    [130, 45],
  ]);
  expect(strokes().map((stroke) => pointsOf(stroke)![0])).toEqual([
    [120, 45, 0.5],
    [140, 65, 0.5],
    [400, 50, 0.5],
  ]);
  await runFrame(0);
  expect(pathOf("a")!.getAttribute("d")).toMatch(/^M120 45/);
  expect(pathOf("a")!.hasAttribute("transform")).toBe(false);
  // The moved points span x 120 to 150 and y 45 to 65. The margin is 2 on each side, so the width
  // is 30 + 4 and the height 20 + 4.
  expect(inkOverlay.querySelector("rect")!.getBBox()).toMatchObject({ x: 118, y: 43, width: 34, height: 24 });
});

test("erases a thin line under a finger, whoever drew it", async () => {
  await write();
  takeInkTool("eraser");
  drag(
    [
      [110, 58],
      [400, 50],
    ],
    { pointerType: "touch" },
  );
  // The press is 8 units, or 4 px, below "a", within a finger's reach. The nearest stroke goes,
  // not its whole group, and dragging on over "other" erases nothing more.
  expect(strokes().map(({ id }) => id)).toEqual(["b", "other"]);
});

test("answers the keys of the tool in the hand, and leaves the others to the page", async () => {
  await write();
  // The entries are evaluated in order, so each inkTool() tells what the key before it did. The
  // last three find no use: the tool is in the hand already, nothing is chosen, and there is
  // nothing to undo.
  expect([
    key("e"),
    inkTool(),
    key("v"),
    inkTool(),
    key("V"),
    key("Delete"),
    key("z", { ctrlKey: true }),
  ]).toEqual([true, "eraser", true, "select", false, false, false]);
  drag([
    [110, 50],
    [110, 50],
  ]);
  expect(key("s")).toBe(true);
  expect(annotations.get("b")!.scope).toBe("shared");
  expect(key("Delete")).toBe(true);
  expect(strokes().map(({ id }) => id)).toEqual(["other"]);
  expect([key("d"), inkTool(), key("z", { ctrlKey: true })]).toEqual([true, "draw", true]);
  // One undo brings both strokes back, as they were removed in one batch. They return at the end
  // of the list.
  expect(strokes().map(({ id }) => id)).toEqual(["other", "a", "b"]);
  expect(key("y", { ctrlKey: true })).toBe(true);
  expect(strokes().map(({ id }) => id)).toEqual(["other"]);
  // Without a tool in the hand the ink no longer listens, so "e" is left to the page.
  expect([key("Escape"), inkTool(), key("e")]).toEqual([true, null, false]);
});

test("Escape puts the pen down, and with it the edit mode, if that came with it", () => {
  takeInkTool(null);
  setEditMode(false);
  buttons[2]!.click();
  expect([inkTool(), isEditing()]).toEqual(["draw", true]);
  key("Escape");
  expect([inkTool(), isEditing()]).toEqual([null, false]);

  // This time the edit mode was on before the pen, so the first Escape leaves it on and the second
  // one ends it.
  setEditMode(true);
  takeInkTool("draw");
  key("Escape");
  expect([inkTool(), isEditing()]).toEqual([null, true]);
  key("Escape");
  expect(isEditing()).toBe(false);
});

test("one tool is lit at a time, and the button of another one takes it up", () => {
  document.body.append(...buttons);
  takeInkTool(null);
  const [notes, sounds, pen] = buttons;
  // The pen also turns the edit mode on, yet its button alone may be lit. The last click is on the
  // button already lit, which puts everything down.
  const lit = [pen, sounds, notes, pen, notes, notes].map((button) => {
    button!.click();
    return buttons.filter((each) => each.classList.contains("active")).map(({ id }) => id);
  });
  expect(lit).toEqual([
    ["draw-toggle"],
    ["audio-object-toggle"],
    ["annotation-toggle"],
    ["draw-toggle"],
    ["annotation-toggle"],
    [],
  ]);
});
