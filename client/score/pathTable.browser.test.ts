/*
 * Holds the project's own measuring of paths against the browser's. Shapes are drawn into the
 * page, and the length, 41 points and the box from pathTable must agree with the browser's within
 * small tolerances. The other tests use fixed numbers for headings, nearest places, lines moved
 * along by hand, and the reuse of a table until the outline changes.
 */
import { expect, test } from "vitest";
import { handTable, pathTable } from "./pathTable.ts";

/** A shape as it is drawn in the document. */
function draw(markup: string): SVGGeometryElement {
  document.body.innerHTML = `<svg viewBox="0 0 500 500" width="500" height="500">${markup}</svg>`;
  return document.querySelector<SVGGeometryElement>("svg > *")!;
}

const path = (data: string) => `<path d="${data}"/>`;

// In `0 01150 60` the arc's flags are 0 and 1, and x is 150. At `banana` the reading ends, so
// `L400 400` adds nothing.
test.each([
  path("M10,20 L110,20"),
  path("m 10 20 100 0 0,50-20-5z"),
  path("M10 20h100v50H60V10Z m5 5 h10"),
  path("M0,0 C50,0 100,50 100,100 S 150 200 200,50 s-20-40-60,0 s10 10 0 90"),
  path("M0 0Q50 100 100 0T200 0t50,50T.5.5"),
  path("M50 50a40,20 30 1 0 60,10A10 10 0 01150 60a5 5 0 1110 0 a1,1 0 0 1 100 50"),
  path("M0 0 C0 0 100 0 100 100 L100 200 C100 200 100 200 0 200"),
  path("M1e2,1E1 l-5e1 0 20 30 L10 banana L400 400"),
  path("M10 10 L50 10 M100 100 L100 150 L10 150"),
  '<circle cx="80" cy="70" r="50"/>',
  '<ellipse cx="80" cy="70" rx="50" ry="20"/>',
  '<rect x="10" y="20" width="100" height="30"/>',
  '<rect x="10" y="20" width="100" height="30" rx="8"/>',
  '<line x1="10" y1="20" x2="-50" y2="90"/>',
  '<polyline points="10,20 60,20 60,90"/>',
  '<polygon points="10,20 60,20 60,90"/>',
])("%s is measured as the browser does", (markup) => {
  const shape = draw(markup);
  const table = pathTable(shape);
  const length = shape.getTotalLength();
  // The browser's own measure of an ellipse is a quarter of a percent short.
  expect(Math.abs(table.length / length - 1)).toBeLessThan(0.003);
  for (let step = 0; step <= 40; step++) {
    const { x, y } = shape.getPointAtLength((step / 40) * length);
    // Each side is asked for a share of its own length, so that a small difference in the totals
    // does not shift the points.
    const own = table.at(step / 40);
    expect(Math.hypot(own.x - x, own.y - y), `at ${step / 40}`).toBeLessThan(0.4);
  }
  const { x, y, width, height } = shape.getBBox();
  const { box } = table;
  for (const [one, other] of [
    [box.x, x],
    [box.y, y],
    [box.width, width],
    [box.height, height],
  ] as const)
    expect(one).toBeCloseTo(other, 0);
});

test("it leads along curves evenly, turns at corners, and faces forwards up to its end", () => {
  const { at } = pathTable(draw(path("M0 0 A50 50 0 0 1 50 50 L50 100 H0")));
  // A quarter circle of radius 50, about 78.5 long, then 50 down and 50 to the left: the heading
  // turns from 0 to 90, stays there, and jumps to 180 at the corner.
  const quarter = (Math.PI / 2) * 50;
  const length = quarter + 100;
  const angles = [0, quarter / 2, quarter, quarter + 25, quarter + 75, length].map((way) =>
    Math.round(at(way / length).angle),
  );
  expect(angles).toEqual([0, 45, 90, 90, 180, 180]);
});

// The fourth path ends where it began, so both ends are equally near and the first wins; the last
// has no length, which gives 0.
test.each<[data: string, x: number, y: number, t: number]>([
  ["M10,20 L110,20", 60, 80, 0.5],
  ["M10,20 L110,20", 500, 0, 1],
  ["M10,20 L110,20", 0, 0, 0],
  ["M0 0 C100 0 100 100 0 100 C-100 100 -100 0 0 0Z", 0, -1, 0],
  ["M10 10", 50, 50, 0],
])("the place on %s nearest to %i, %i is %f", (data, x, y, t) => {
  expect(pathTable(draw(path(data))).nearest(x, y)).toBeCloseTo(t, 4);
});

test("a hand moves along a line once, an object also back when it is closed", () => {
  const line = draw(path("M 10,20 L 110,20 Z"));
  // `Z` adds a second line of 100 back to the start. handTable keeps the first alone, so its
  // middle is at x = 10 + 50.
  expect([pathTable(line).length, handTable(line).length]).toEqual([200, 100]);
  expect(handTable(line).at(0.5)).toEqual({ x: 60, y: 20, angle: 0 });
});

test("a path that has been drawn anew is measured anew", () => {
  const line = draw(path("M0 0H10"));
  const before = pathTable(line);
  expect(pathTable(line)).toBe(before);
  // The element stays the same, so the table kept for it may be used again only while its outline
  // reads the same.
  line.setAttribute("d", "M0 0H20");
  expect(pathTable(line).length).toBe(20);
});
