/*
 * Compares the computed screen positions of shapes with the boxes that the browser reports. Each
 * drawing is measured twice: with the browser's own matrices, then with matrices that lack the
 * stage's shift, which the code has to find out and add again.
 */
import { afterEach, expect, test, vi } from "vitest";
import { boxOnScreen, screenMatrix, screenSpaceDelta } from "./svgCoords.ts";

afterEach(() => vi.restoreAllMocks());

function draw(attributes: string, stage: string) {
  document.body.innerHTML = `<div style="transform: ${stage}; width: 600px; height: 200px">
    <svg ${attributes} style="display: block; width: 100%; height: 100%">
      <g transform="translate(5 5) scale(2)"><rect x="10" y="20" width="8" height="4" /></g>
    </svg></div>`;
  return { drawing: document.querySelector("svg")!, shape: document.querySelector("rect")! };
}

/** Lets the drawing's matrices be those of a browser that leaves out what moves the stage. */
function forgetStage(drawing: SVGSVGElement, x: number, y: number): void {
  for (const element of [drawing, drawing.querySelector("rect")!]) {
    const matrix = element.getScreenCTM()!;
    // Shifting by the opposite amount in front of the matrix takes the stage's translation out and
    // leaves scale and alignment as they were.
    vi.spyOn(element, "getScreenCTM").mockReturnValue(new DOMMatrix().translateSelf(-x, -y).multiply(matrix));
  }
}

// The frame is 600 by 200 px. A view box of 100 by 100 is drawn at scale 2 and leaves 400 px
// beside it: 200 lie before the drawing when it is centred, all 400 with xMaxYMin. Taking that
// room for a missing shift would give a false correction.
test.each([
  ["a plain drawing", 'viewBox="0 0 300 100"'],
  ["one that does not begin at 0", 'viewBox="-40 30 300 100"'],
  ["one of other proportions", 'viewBox="0 10 100 100"'],
  ["one that is pushed to a side", 'viewBox="0 10 100 100" preserveAspectRatio="xMaxYMin"'],
  ["one that fills its frame", 'viewBox="0 0 600 100" preserveAspectRatio="none"'],
  ["one without a view box", ""],
])("%s lies where it is drawn, in every browser", (_, attributes) => {
  const { drawing, shape } = draw(attributes, "translate(-1200px, 40px)");
  const expectInPlace = () => {
    const { left, top } = shape.getBoundingClientRect();
    const corner = new DOMPoint(10, 20).matrixTransform(screenMatrix(shape)!);
    // Compares to within half a pixel, as boxes may be rounded.
    expect([corner.x, corner.y]).toEqual([expect.closeTo(left, 0), expect.closeTo(top, 0)]);
  };
  expect(screenSpaceDelta(drawing)).toEqual({ dx: 0, dy: 0 });
  expectInPlace();
  forgetStage(drawing, -1200, 40);
  const { dx, dy } = screenSpaceDelta(drawing);
  // The correction must be the very shift that was taken out.
  expect([dx, dy]).toEqual([expect.closeTo(-1200, 0), expect.closeTo(40, 0)]);
  expectInPlace();
});

test("what is not drawn needs no correction", () => {
  const { drawing } = draw("", "none");
  drawing.parentElement!.style.display = "none";
  expect(screenSpaceDelta(drawing)).toEqual({ dx: 0, dy: 0 });
  expect(screenSpaceDelta(null)).toEqual({ dx: 0, dy: 0 });
});

test("on the screen an element is where one sees its shapes, and nowhere while it is hidden", () => {
  // Two units make one pixel, so the circle's centre lies at 100, 50 and its radius is 25 px.
  // Turned about its own centre, it keeps its box; a box around its turned square would be about
  // 71 px wide instead of 50.
  document.body.innerHTML = `<svg viewBox="0 0 400 200" width="200" height="100" style="position: fixed; inset: 0">
    <g><circle cx="200" cy="100" r="50" transform="rotate(45 200 100)"/></g></svg>`;
  const group = document.querySelector("g")!;
  const { x, y, width, height } = boxOnScreen(group);
  expect([x, y, width, height].map(Math.round)).toEqual([75, 25, 50, 50]);
  group.style.display = "none";
  // The circle has no style of its own that hides it: its group does.
  expect(boxOnScreen(group.firstElementChild!).width).toBe(0);
});
