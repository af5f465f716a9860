/*
 * Plays both sides of a drag: pointer events for this performer's hand, and direct calls of the
 * message handlers for what the room says. The outcome is read from the elements' `transform`, the
 * recorded calls of `send` and the values on the parameter bus. `draw` has to come first, since a
 * record or a companion finds its element only once that is registered.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { get } from "../control/paramBus.ts";
import { registerSignalTrigger } from "../control/signalTriggers.ts";
import { handleSocketMessage, send } from "../core/room.ts";
import { makeScope } from "../core/scope.ts";
import { project, replaceDrawingScope } from "../state/project.ts";
import {
  addDragCompanion,
  handleDragPositionsReset,
  handleDragPositionsResponse,
  handleDragSync,
  preProcessDrag,
} from "./dragging.ts";

vi.mock("../core/room.ts", { spy: true });

beforeEach(() => {
  // `draw` puts elements where storage has them, and several tests use the id `box`: a place left
  // by one would move the element of the next.
  localStorage.clear();
  vi.mocked(send).mockClear();
  project.currentProject = "piece";
  replaceDrawingScope(makeScope());
});
afterEach(() => replaceDrawingScope(null));

/** Shown at twice its size. */
function draw(content: string): SVGSVGElement {
  document.body.innerHTML = `<svg viewBox="0 0 400 200" width="800" height="400">${content}</svg>`;
  const svg = document.querySelector("svg")!;
  preProcessDrag(svg);
  return svg;
}

const element = (id: string) => document.getElementById(id)!;

function point(type: string, target: EventTarget, clientX: number, clientY: number): void {
  target.dispatchEvent(new PointerEvent(type, { clientX, clientY, pointerId: 7, bubbles: true }));
}

test("the scans find nothing but cues, and the element keeps an id that is the same everywhere", () => {
  // An id beside a cue text stays, while an id that is itself the cue gives way to one made from
  // the uid, numbered if that is taken. The last text only quotes the word within another cue and
  // is left whole.
  draw(`<rect id="a" data-velmora="drag(), scale(2)"/><rect id="drag(uid:knob)"/><rect id="drag(uid:knob) fade(dur:2)-3"/>
    <rect data-velmora="text(value:'drag (me)')"/>`);
  const seen = Array.from(document.querySelectorAll("rect"), ({ id, attributes }) => [
    id,
    attributes.getNamedItem("data-velmora")?.value,
  ]);
  expect(seen).toEqual([
    ["a", "scale(2)"],
    ["drag-knob", undefined],
    ["drag-knob-2", "fade(dur:2)"],
    ["", "text(value:'drag (me)')"],
  ]);
});

test("a finger moves the element with it, the room hears where it ends, and a click stays a click", async () => {
  draw(`<g transform="scale(2)"><rect id="box" width="9" height="9" transform="rotate(5)" data-velmora="drag()"/></g>
    <g id="notes" transform="translate(3 3)"/>`);
  const clicks = vi.fn();
  const box = element("box");
  box.addEventListener("click", clicks);
  addDragCompanion(box, element("notes"));

  point("pointerdown", box, 10, 10);
  point("pointermove", window, 12, 10);
  point("pointerup", window, 12, 10);
  box.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(clicks).toHaveBeenCalledTimes(1);
  expect(send).not.toHaveBeenCalledWith("drag_position", expect.anything());

  point("pointerdown", box, 10, 10);
  point("pointermove", window, 30, 10);
  handleDragSync({ elementId: "box", x: 99, y: 99, project: "piece" });
  point("pointermove", window, 50, 30);
  point("pointerup", window, 50, 30);
  box.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect(clicks).toHaveBeenCalledTimes(1);
  // The group doubles the drawing's scale, so 4 px make one unit of the box's parent: 40 and 20 px
  // become 10 and 5. The displacement stands before the drawn transform, so `rotate(5)` doesn't
  // turn its direction.
  expect(box.getAttribute("transform")).toBe("translate(10, 5) rotate(5)");
  expect(element("notes").getAttribute("transform")).toBe("translate(10, 5) translate(3 3)");
  expect(vi.mocked(send).mock.lastCall).toEqual([
    "drag_position",
    expect.objectContaining({ elementId: "box", x: 10, y: 5, project: "piece" }),
  ]);
});

test("of two hands that let go of it together, the later one counts on all screens", () => {
  draw(`<rect id="box" width="50" height="50" data-velmora="drag()"/>`);
  const now = performance.now();
  handleSocketMessage(JSON.stringify({ type: "sync", at: now }));
  const box = element("box");
  point("pointerdown", box, 10, 10);
  point("pointermove", window, 30, 10);
  point("pointerup", window, 30, 10);
  const placeAfter = (at: number) => {
    handleDragSync({ elementId: "box", x: 99, y: 0, project: "piece", at });
    return box.getAttribute("transform");
  };
  // The own drag of 20 px makes 10 units. A record dated before it changes nothing, a later one
  // replaces it.
  expect([placeAfter(now - 50), placeAfter(now + 500)]).toEqual(["translate(10, 0)", "translate(99, 0)"]);
});

test("the room's places count, and a device alone finds its own again", () => {
  const drawing = `<rect id="a" data-velmora="drag()"/><rect id="b" data-velmora="drag()"/>`;
  draw(drawing);
  const places = () => ["a", "b"].map((id) => element(id).getAttribute("transform"));
  expect(send).toHaveBeenCalledWith("drag_positions_request", { project: "piece" });
  handleDragSync({ elementId: "a", x: 1, y: 2, project: "other piece" });
  handleDragSync({ elementId: "a", x: 3, y: 4, project: "piece" });
  expect(places()).toEqual(["translate(3, 4)", null]);

  // A page without `a` comes in between. Storing a place there starts from what is already stored,
  // so that of `a` outlasts it.
  replaceDrawingScope(makeScope());
  draw(`<rect id="elsewhere" data-velmora="drag()"/>`);
  handleDragSync({ elementId: "elsewhere", x: 1, y: 2, project: "piece" });
  replaceDrawingScope(makeScope());
  draw(drawing);
  expect(places()).toEqual(["translate(3, 4)", null]);
  // What the room's answer doesn't name goes back to where it is drawn, even `a`, for which this
  // device had a place.
  handleDragPositionsResponse({ project: "piece", positions: { b: { x: 5, y: 6 } } });
  expect(places()).toEqual([null, "translate(5, 6)"]);
  handleDragPositionsReset({ project: "piece" });
  expect(places()).toEqual([null, null]);
});

test("a named element publishes its place, between 0 and 1, and also the last of a quick series", async () => {
  draw(`<rect id="k" data-velmora="drag(uid:knob)"/>`);
  expect([get("knob.x"), get("knob.y")]).toEqual([0.5, 0.5]);
  // With a width of 400, x = 200 gives (1 + 200 / 400) / 2 = 0.75; the far y is held at 0. The bus
  // drops what comes too soon, so a timer publishes the last place again after 20 ms, and the test
  // waits for that.
  for (const x of [10, 100, 200]) handleDragSync({ elementId: "k", x, y: -99_999 });
  await vi.waitFor(() => expect([get("knob.x"), get("knob.y")]).toEqual([0.75, 0]));
});

test("a knob that a latecomer's page puts where the room has it fires nothing, until somebody moves it", async () => {
  const svg = draw(`<circle id="box" r="9" data-velmora="drag(uid:late)"/>`);
  const fire = vi.fn();
  registerSignalTrigger("late.x>0.6", fire, { key: svg, cue: "nav(jump@A)" });
  // The trigger already listens when the place is restored, and 0.75 lies above its 0.6: a
  // restored value must not count as a crossing.
  handleDragPositionsResponse({ project: "piece", positions: { box: { x: 200, y: 0 } } });
  expect(get("late.x")).toBe(0.75);
  const move = async (x: number) => {
    handleDragSync({ elementId: "box", x, y: 0, project: "piece" });
    // Without this wait the next move could come too soon for the bus, and the step back below 0.6
    // might be lost.
    await vi.waitFor(() => expect(get("late.x")).toBe(0.5 + x / 800));
  };
  // From 0.75 to 0.8 the threshold isn't crossed. Going back to 0.5 and up again passes it once.
  await move(240);
  expect(fire).not.toHaveBeenCalled();
  await move(0);
  await move(240);
  expect(fire).toHaveBeenCalledOnce();
});
