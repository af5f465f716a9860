/*
 * Measures small drawings in the page and compares what `boxOf` finds with expected numbers in the
 * drawing's own units. `boxIn` replaces the whole page on each call, so it meets only new
 * elements. Two tests then fetch an element from the page it left and measure that.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isRendered } from "../isRendered.ts";
import { boxOf } from "./boxOf.ts";

afterEach(() => vi.restoreAllMocks());

const circle = `<circle cx="200" cy="100" r="50" transform="rotate(45 200 100)"/>`;
const square = `<rect x="200" y="100" width="10" height="10"/>`;

/** Left, top, width and height of the first element. */
function boxIn(markup: string, selector = "svg > *"): number[] {
  document.body.innerHTML = `<svg viewBox="0 0 500 500" width="250" height="250">${markup}</svg>`;
  const { x, y, width, height } = boxOf(document.querySelector<SVGGraphicsElement>(selector)!);
  return [x, y, width, height].map(Math.round);
}

// Turned parts count by their outline: the circle reaches 50 around (200, 100) at any angle, while
// its box, turned with it, would be about 141 wide. Of the copies that hold each other, the circle
// starts at -9 and the square ends at 210 and 110, which makes 219 by 119.
test.each([
  ["a turned circle", `<g>${circle}</g>`, [150, 50, 100, 100]],
  [
    "a group turned back",
    `<g><g transform="rotate(45)"><rect width="80" height="40" transform="rotate(-45)"/></g></g>`,
    [0, 0, 80, 40],
  ],
  [
    "a circle turned by its style",
    `<g><g style="transform: rotate(45deg)"><circle r="50"/></g>${square}</g>`,
    [-50, -50, 260, 160],
  ],
  [
    "a copy of a turned circle",
    `<g><use href="#c" x="10"/><defs><g id="c">${circle}</g></defs></g>`,
    [160, 50, 100, 100],
  ],
  [
    "turned text",
    `<g><text transform="rotate(90)" textLength="80" font-size="0"> </text>${square}</g>`,
    [200, 100, 10, 10],
  ],
  [
    "copies that hold each other",
    `<g id="one">${square}<use href="#two"/></g><g id="two"><circle r="9"/><use href="#one"/></g>`,
    [-9, -9, 219, 119],
  ],
  ["nothing", `<g><g/></g>`, [0, 0, 0, 0]],
  [
    "much that isn't seen",
    `<g><g/><circle r="9" display="none" transform="rotate(45)"/><rect width="0" height="9"/><switch>
      <foreignObject requiredExtensions="x" width="1" height="1"/><g>${circle}</g></switch><text/></g>`,
    [150, 50, 100, 100],
  ],
])("a group is as large as what one sees of it: %s", (_, markup, box) => {
  expect(boxIn(markup)).toEqual(box);
});

test("a shape that an animation turns keeps its middle", () => {
  // The triangle turns about the middle of its upright box, so that box, turned along, stays
  // centred on (50, 30). A box around the turned outline would not: at 30 degrees its middle would
  // lie near x = 65.
  const middles = [0, 30, 130].map((angle) => {
    const style = `transform: rotate(${angle}deg); transform-origin: 50px 30px`;
    boxIn(
      `<g><g class="velmora-anim"><g class="velmora-anim-rotate" style="${style}"><path d="M0 0H100V60z"/></g></g></g>`,
    );
    const { x, y, width, height } = boxOf(document.querySelector("g")!);
    return [x + width / 2, y + height / 2].map(Math.round);
  });
  expect(middles).toEqual([
    [50, 30],
    [50, 30],
    [50, 30],
  ]);
});

test("what changes in a group is measured again", () => {
  expect(boxIn(`<g>${circle}</g>`)).toEqual([150, 50, 100, 100]);
  // The next measurement comes before the observer's callback can run, so `boxOf` has to take the
  // waiting records itself.
  document.querySelector("circle")!.setAttribute("r", "10");
  expect(boxOf(document.querySelector("g")!).width).toBeCloseTo(20, 1);
});

test.each([
  ["a hidden layer", `<g display="none">`, "</g>"],
  ["a pattern", "<pattern>", "</pattern>"],
  ["what is defined", "<defs><g>", "</g></defs>"],
])("shapes in %s have their boxes, too, in browsers that don't measure them there", (_, begin, end) => {
  const shapes = `<rect id="r" x="5" width="30" height="40"/><g transform="scale(2)">${circle}</g><path d="M10 10q50 90 100 0"/>
    <text x="9" y="90" font-size="30">Coda</text><image x="3" y="4" width="50" height="60"/><use href="#r" x="20"/>`;
  const measure = () =>
    [1, 2, 3, 4, 5, 6].map((place) => boxIn(`${begin}${shapes}${end}`, `svg > * :nth-child(${place})`));
  const seen = measure();
  const { getBBox } = SVGGraphicsElement.prototype;
  // Rendered elements still get the real answer, since copies drawn for a moment are measured by
  // it. The real method is fetched beforehand, or the replacement would call itself.
  vi.spyOn(SVGGraphicsElement.prototype, "getBBox").mockImplementation(function (this: SVGGraphicsElement) {
    return isRendered(this) ? getBBox.call(this) : new DOMRect();
  });
  expect(measure()).toEqual(seen);
  // Two empty results would be equal, too, so one is checked by its numbers. The group's own
  // `scale(2)` doesn't count within it.
  expect(seen[1]).toEqual([150, 50, 100, 100]);
});
