/*
 * Checks the HTML areas laid over shapes so that a hand can press or drag them: buttons, click
 * areas and drag areas. Scores are opened with such cues, pointer events are sent to the areas,
 * and a spy on fireCue tells what was fired. Areas follow their shapes frame by frame, so a check
 * of their place or visibility has to run a frame first. Where dragging is involved, it is
 * prepared before the cues are registered.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { registerSingleCue, unregisterSingleCue, updateCueElement } from "../../engine/registerCue.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { preProcessDrag } from "../../score/dragging.ts";
import { cueState } from "../../state/cueState.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import "./handOverlays.ts";

// Vitest lifts this call above the imports, so the modules loaded there already get the watched
// fireCue.
vi.mock("../../engine/fireCue.ts", { spy: true });
const fired = vi.mocked(fireCue);
beforeEach(() => {
  fired.mockReset();
  // A drawing scope of its own keeps what one test ties to its drawing apart from the next.
  replaceDrawingScope(makeScope());
});

const areas = () => [
  ...document.querySelectorAll<HTMLElement>(
    ".velmora-cue-button, .velmora-click-overlay, .velmora-drag-overlay, .velmora-drag-click-overlay",
  ),
];
/**
 * The first in document order. With no area at all this is undefined, and the test fails at its
 * first use.
 */
const area = () => areas()[0]!;

/**
 * Sends pointer events only, no click, so a press has to be recognised from down and up. All carry
 * one pointerId, and they bubble to reach listeners further up. A travel of 0 leaves out the move.
 */
function press(target: Element, travel = 0): void {
  const point = (type: string, clientX: number, on: EventTarget = target) =>
    on.dispatchEvent(new PointerEvent(type, { clientX, clientY: 9, pointerId: 4, bubbles: true }));
  point("pointerdown", 9);
  if (travel) point("pointermove", 9 + travel);
  point("pointerup", 9 + travel);
}

/** In percent of the drawing. */
const placeOf = ({ style }: HTMLElement) =>
  [style.left, style.top, style.width, style.height].map((side) => Math.round(Number.parseFloat(side)));

test.each([
  ["button(trigger:osc(addr:/go))", "velmora-cue-button velmora-cue-button--clear", "cueOsc"],
  ["ui(uid:panel, action:toggle, click:1)", "velmora-click-overlay", "cueUi"],
  ["ui(uid:panel, action:toggle, drag-click:1)", "velmora-drag-click-overlay", "cueUi"],
])("a press on the area over %s fires its cue, a scrub does not", async (text, kind, type) => {
  await openScore(`<rect data-velmora="${text}" x="100" y="20" width="50" height="40"/>`);
  expect(areas().map(({ className }) => className)).toEqual([kind]);
  // A travel of 30 pixels makes it a scrub; the press after it, without travel, is the one that
  // counts.
  press(area(), 30);
  expect(fired).not.toHaveBeenCalled();
  press(area());
  // The element handed on is the drawn shape and not the area over it, and force is set as for any
  // press by hand.
  expect(fired.mock.calls).toEqual([
    [
      expect.objectContaining({ type }),
      expect.objectContaining({ element: document.querySelector("rect"), force: true }),
    ],
  ]);
});

test.each(["color(red, click:1)", "button(trigger:osc(addr:/go))"])(
  "what carries %s can be dragged all the same",
  async (cue) => {
    const svg = await openScore("");
    // Put in after the empty score is open, so that dragging can be prepared before the cues are
    // assigned.
    svg.innerHTML = `<rect id="${cue}" data-velmora="drag() ${cue}" x="100" y="20" width="50" height="40"/>`;
    preProcessDrag(svg);
    await assignCues(svg);
    press(area(), 30);
    // The score is shown at half its size.
    expect(document.querySelector("rect")!.getAttribute("transform")).toBe("translate(60, 0)");
    expect(fired).not.toHaveBeenCalled();
    // The drag before has left no trace that would swallow this press or fire a second time.
    press(area());
    expect(fired).toHaveBeenCalledOnce();
  },
);

test("what is never fired has no area over it: click:1 is for the notes of a notation", async () => {
  // A definition whose found answers "taken" claims the shape for itself, so click:1 lays no area
  // over it.
  defineCue("cueNotation", { found: () => "taken" });
  await openScore(`<rect data-velmora="notation(pitches:A4, click:1)" width="50" height="40"/>`);
  expect(areas()).toEqual([]);
});

test("areas lie where their elements are, follow them, and hide with them", async () => {
  await openScore(`<rect data-velmora="color(red, click:1)" x="100" y="20" width="50" height="40"/>
    <g display="none"><rect data-velmora="color(red, click:1)" width="9" height="9"/></g>`);
  await runFrame(0);
  expect(areas().map(({ hidden }) => hidden)).toEqual([false, true]);
  // The drawing measures 1000 by 100 units: x 100 is 10 percent, y 20 is 20, width 50 is 5 and
  // height 40 is 40.
  expect(placeOf(area())).toEqual([10, 20, 5, 40]);
  document.querySelector("rect")!.setAttribute("x", "300");
  document.querySelector("g")!.removeAttribute("display");
  // Neither the new x nor the shown group reaches the areas before this frame; then 300 gives 30
  // percent.
  await runFrame(16);
  expect(areas().map(({ hidden }) => hidden)).toEqual([false, false]);
  expect(placeOf(area())).toEqual([30, 20, 5, 40]);
});

test("what lies in a panel stays within reach when the panel's area is built again", async () => {
  const svg = await openScore(`<g data-velmora="color(red, drag-html:1)"><rect width="90" height="90"/>
    <rect id="inside" data-velmora="color(red, click:1)" width="9" height="9"/></g>`);
  preProcessDrag(svg);
  registerSingleCue(document.querySelector("g"));
  // Areas are listed in document order, and of equals the later one lies on top. The group's
  // rebuilt area therefore has to come before that of the shape inside, or it would cover it.
  expect(areas().map(({ className }) => className)).toEqual([
    "velmora-drag-overlay",
    "velmora-click-overlay",
  ]);
});

test("a group that gets another cue leaves the panels inside it their clicks", async () => {
  const svg = await openScore(`<g data-velmora="color()"><rect id="panel" width="90" height="90"
    data-velmora="ui(uid:panel, action:toggle, click:1, drag-html:1)"/></g>`);
  preProcessDrag(svg);
  registerSingleCue(document.getElementById("panel"));
  updateCueElement(document.querySelector("g"), "fade(dur:2)");
  // The group's new cue needs no area, and the panel keeps a single one for both its click and its
  // drag.
  expect(areas()).toHaveLength(1);
  press(area());
  expect(fired).toHaveBeenCalledOnce();
});

test("a page's controls are part of its drawing", async () => {
  document.body.innerHTML = `<svg id="pageSVG" viewBox="10 0 100 100" width="400" height="200">
    <rect data-velmora="color(red, click:1)" x="20" y="30" width="40" height="10"/></svg>`;
  await assignCues(document.querySelector("svg")!);
  await runFrame(0);
  const carrier = area().parentElement!;
  // On a page the area sits in a carrier inside the SVG, placed in drawing units. The numbers
  // equal those of the shape, and the viewBox that starts at 10 shifts nothing.
  expect(["x", "y", "width", "height"].map((side) => Math.round(Number(carrier.getAttribute(side))))).toEqual(
    [20, 30, 40, 10],
  );
  expect(carrier.parentElement!.id).toBe("pageSVG");
});

test("a button comes and goes with its cue, and its placeholder is seen only without it", async () => {
  await openScore(`<rect id="x" data-velmora="osc(addr:/a)" width="90" height="40"/>`);
  const shape = document.getElementById("x")!;
  updateCueElement(shape, 'button(label:"Go", trigger:osc(addr:/go))');
  expect(areas().map(({ textContent }) => textContent)).toEqual(["Go"]);
  // The one class is the placeholder's, set because this button has a label and takes the place of
  // the shape.
  expect(shape.classList).toHaveLength(1);
  // The osc cue from before is gone, and the button is not listed among the cues either.
  expect(cueState.cues).toEqual([]);
  unregisterSingleCue(shape);
  expect(areas()).toEqual([]);
  expect(shape.classList).toHaveLength(0);
});
