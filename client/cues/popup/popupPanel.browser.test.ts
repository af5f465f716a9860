/*
 * Checks in a browser which panels get a copy above the score, where it stands and what closes it.
 * The tests draw a panel and show or hide it by its uid, which popupPanel.ts listens for once it
 * is imported. Places are compared in rounded px of the screen. The copy follows a resized window
 * or a redrawn part only in the next frame, so a test that expects this runs one before it
 * measures.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { hideElement, showElement } from "../../animation/visibility/visibility.ts";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { jump, openScore } from "../../engine/scoreForTests.ts";
import { preProcessDrag } from "../../score/dragging.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { drawingScope, replaceDrawingScope } from "../../state/project.ts";
import "./popupPanel.ts";

beforeEach(() => {
  replaceDrawingScope(makeScope());
  vi.spyOn(window, "fetch").mockResolvedValue(new Response("{}"));
  // Vitest runs the function returned here after each test.
  return () => {
    replaceDrawingScope(null);
    vi.restoreAllMocks();
  };
});

/**
 * The uid is another one on purpose: isSimplePanel asks only for `action:toggle`, and a press on
 * the copy hides the panel that the copy belongs to.
 */
const CLOSE = `<rect id="x" data-velmora="ui(uid:other, action:toggle)" x="130" y="20" width="10" height="10"/>`;

/** A panel from 100 to 140, 20 to 50, drawn at half its size. */
async function drawPanel(
  inside = CLOSE,
  cue = "ui(uid:panel, drag-html:1)",
  attributes = "",
): Promise<SVGGElement> {
  const svg = await openScore(`<linearGradient id="sky"/><style>#dot { fill: rgb(1, 2, 3) }</style>
    <g id="mixer" data-velmora-uid="panel" data-velmora="${cue}" ${attributes}>
      <rect class="face" id="face" x="100" y="20" width="40" height="30"/><circle id="dot" cx="110" cy="30" r="5"/>${inside}</g>`);
  preProcessDrag(svg);
  return svg.querySelector<SVGGElement>("#mixer")!;
}

const copy = () => document.querySelector<HTMLElement>(".popup-overlay-container");
const boxOf = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [x, y, width, height].map(Math.round);
};

test("a panel is lifted while it is shown, in its place, and closed by its own button", async () => {
  const panel = await drawPanel();
  panel.style.opacity = "0.5";
  showElement("panel");
  // The second call finds the uid among the overlays and adds no copy.
  showElement("panel");
  expect(document.querySelectorAll(".popup-overlay-container").length).toBe(1);
  expect(boxOf(copy()!)).toEqual(boxOf(panel));
  expect(boxOf(copy()!.querySelector(".face")!)).toEqual(boxOf(panel));
  // The style rule names `#dot`, so that id must survive; `face` and `x`, which nothing refers to,
  // lose theirs.
  expect(Array.from(copy()!.querySelectorAll("g [id]"), ({ id }) => id)).toEqual(["dot"]);
  expect(getComputedStyle(copy()!.querySelector("circle")!).fill).toBe("rgb(1, 2, 3)");

  const { x, y } = copy()!.querySelector(".popup-overlay-close")!.getBoundingClientRect();
  // The closer is 5 px wide on the screen, so 2 px in is still on it. Asking for the topmost
  // element there proves that nothing covers it.
  const closer = document.elementFromPoint(x + 2, y + 2)!;
  closer.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  expect([copy(), panel.getClientRects().length]).toEqual([null, 0]);
  showElement("panel");
  expect(getComputedStyle(copy()!.querySelector("g")!).opacity).toBe("0.5");
  // The overlay's scope hangs below that of the drawing and must end with it.
  drawingScope()!.dispose();
  expect(copy()).toBeNull();
});

test("a copy stands still while the score moves, and is back on its panel in another window", async () => {
  const panel = await drawPanel();
  showElement("panel");
  const [left] = boxOf(copy()!);
  const moveOn = async (x: number) => {
    jump(x);
    await runFrame(0);
    return boxOf(copy()!)[0]! - left!;
  };
  // Without a resize or a scroll no new place is worked out. After one, the copy goes back to its
  // panel, which 40 units of the score have carried 20 px to the left.
  expect(await moveOn(40)).toBe(0);
  dispatchEvent(new Event("resize"));
  expect(await moveOn(40)).toBe(-20);
  expect(boxOf(copy()!)).toEqual(boxOf(panel));
  // Far behind the playhead, the panel is out of sight, and its copy is not.
  dispatchEvent(new Event("resize"));
  expect(await moveOn(900)).toBe(-20);
});

test("an open panel shows what is drawn otherwise in it, and stays where it is", async () => {
  const panel = await drawPanel();
  showElement("panel");
  const [left, top] = boxOf(copy()!);
  jump(40);
  const face = panel.querySelector("#face")!;
  face.setAttribute("width", "80");
  tellMoved({ element: face });
  await runFrame(0);
  // The corner stays although the jump has moved the panel; only width and height are read anew.
  expect(boxOf(copy()!)).toEqual([left, top, ...boxOf(panel).slice(2)]);
  expect(boxOf(copy()!.querySelector(".face")!)).toEqual(boxOf(copy()!));
});

test("a panel that is drawn far from its button opens in the window", async () => {
  const panel = await drawPanel();
  jump(900);
  await runFrame(0);
  showElement("panel");
  // The panel lies left of the window, so its negative x is raised to 0, while y already fits.
  expect(boxOf(copy()!)).toEqual([0, ...boxOf(panel).slice(1)]);
});

// An `undefined` cue falls back to drawPanel's default, which has the drag area, so that only the
// content can be the reason for refusal.
test.each([
  ["without an area to move it by", CLOSE, "ui(uid:panel)"],
  ["with a fader", `<rect data-velmora="o2p(path:a)"/>`, undefined],
  ["with two controls", CLOSE + CLOSE, undefined],
  ["with a control that does not close it", `<rect data-velmora="ui(uid:a, opacity:1)"/>`, undefined],
])("a panel %s stays in the drawing", async (_, inside, cue) => {
  await drawPanel(inside, cue);
  showElement("panel");
  expect(copy()).toBeNull();
});

test("a panel of another element stands in the middle of the window, and takes the panel along when it is moved", async () => {
  const panel = await drawPanel(CLOSE, undefined, `data-anchor-uid="knob"`);
  showElement("panel");
  // In the middle, the 40 by 30 units of the drawing count as px, so this copy is twice as large
  // as its panel on the screen.
  const [left, top] = [(innerWidth - 40) / 2, (innerHeight - 30) / 2].map(Math.round);
  expect(boxOf(copy()!)).toEqual([left, top, 40, 30]);
  const moved = vi.fn();
  addEventListener("velmora:popup-moved", (event) => moved((event as CustomEvent).detail));
  const point = (type: string, clientX: number) =>
    copy()!.dispatchEvent(
      new PointerEvent(type, { clientX, clientY: top! + 9, pointerId: 4, bubbles: true }),
    );
  point("pointerdown", left! + 9);
  point("pointermove", left! + 59);
  // The first move also brings the panel from its place in the drawing to the copy, so x depends
  // on the window. Only the next 25 px are compared: they add 50.
  const { x } = moved.mock.lastCall![0] as { x: number };
  point("pointermove", left! + 84);
  // Two units of the drawing for each px.
  expect(moved.mock.lastCall![0]).toMatchObject({ uid: "panel", x: x + 50 });
  point("pointerup", left! + 84);
  // 84 - 9 makes 75 px in all. Sizes are left out, as those of copy and panel differ.
  expect(boxOf(copy()!).slice(0, 2)).toEqual([left! + 75, top]);
  expect(boxOf(panel).slice(0, 2)).toEqual([left! + 75, top]);
  hideElement("panel");
});
