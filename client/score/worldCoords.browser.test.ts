/*
 * Checks in a real browser that an element's place in world units comes from the drawing and not
 * from its size or zoom on screen. The tests draw one rectangle into a shared container, set the
 * score's length and scroll direction on `geometry`, and then measure. Where both ways of
 * measuring are used, by the drawing's own matrices and through the ruler read from the screen,
 * they have to agree.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { geometry } from "../state/geometry.ts";
import { measureSpan, playheadIsPast, readScoreRuler, worldCenterX } from "./worldCoords.ts";

const container = document.createElement("div");

beforeEach(() => {
  document.body.append(container);
  geometry.scoreContainer = container;
});
// `geometry` belongs to the whole module graph, so what one test sets there would reach the next.
afterEach(() => {
  container.remove();
  Object.assign(geometry, { scoreContainer: null, scoreWidth: 0, scrollMode: "horizontal" });
});

function draw(viewBox: string, style: string) {
  container.innerHTML = `<svg viewBox="${viewBox}" style="display: block; ${style}">
    <g transform="translate(100 0) scale(2)"><rect id="cue" x="50" y="10" width="30" height="20"/></g></svg>`;
  return container.querySelector("#cue")!;
}

// The rectangle stands at 200 to 260 of the drawing, by its group's transform.
test.each([
  ["at its own size", "0 0 1000 200", "width: 1000px; height: 200px", 1000, 200],
  [
    "shrunk, moved and zoomed",
    "0 0 1000 200",
    "width: 250px; transform: translate(-90px, 5px) scale(1.7)",
    1000,
    200,
  ],
  ["with a view box that begins elsewhere", "100 0 1000 200", "width: 500px", 1000, 100],
  ["counted in millimetres", "0 0 1000 200", "width: 500px", 250, 50],
])("an element's place does not depend on the screen: %s", (_, viewBox, style, scoreWidth, left) => {
  const cue = draw(viewBox, style);
  geometry.scoreWidth = scoreWidth;
  // The 60 units are taken from a view box 1000 wide: with a score of 250 they make 15, from 50 to
  // 65.
  const width = (60 / 1000) * scoreWidth;
  expect(worldCenterX(cue)).toMatchObject({ centerX: left + width / 2, halfW: width / 2 });
  const span = measureSpan(cue, readScoreRuler()!)!;
  expect(span.start).toBeCloseTo(left, 9);
  expect(span.end).toBeCloseTo(left + width, 9);
});

test("a vertical score is measured downwards", () => {
  const cue = draw("0 0 200 1000", "width: 100px");
  Object.assign(geometry, { scoreWidth: 1000, scrollMode: "vertical" });
  const span = measureSpan(cue, readScoreRuler()!)!;
  // A view box 1000 high for a score of 1000 gives a factor of 1, so y 10 and height 20, doubled
  // by the group, reach from 20 to 60.
  expect([span.start, span.end].map(Math.round)).toEqual([20, 60]);
});

test("what is no drawing has no place", () => {
  expect(() => worldCenterX(container)).toThrow("Not an element of a drawing");
  expect(playheadIsPast(null, 10, false)).toBe(false);
});
