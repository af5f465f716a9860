/*
 * Checks where arrows between boxes begin and end, and that bent ones keep apart, by reading
 * points back out of the path text.
 */
import { expect, test } from "vitest";
import { arrowBetween, type Box } from "./connectionsViewPath.ts";

const box = (x: number, y: number, width = 20, height = 20): Box => ({ x, y, width, height });
const endsOf = (from: Box, to: Box, bend = 0) => {
  // Takes start, bow and end from the curve and skips the head. A null arrow matches nothing and
  // so gives null.
  const [, start, , end] =
    /^M(\S+ \S+)Q(\S+ \S+) (\S+ \S+)M/.exec(arrowBetween(from, to, bend)?.d ?? "") ?? [];
  return start ? `${start} to ${end}` : null;
};

test.each([
  ["runs from border to border", box(0, 0), box(100, 0), "20.0 10.0 to 100.0 10.0"],
  ["leaves a tall box where the way does", box(0, 0, 10, 200), box(100, 90), "10.0 100.0 to 100.0 100.0"],
  ["begins at a bare point", box(10, 0, 0, 0), box(0, 50), "10.0 0.0 to 10.0 50.0"],
  ["is none between boxes that overlap", box(0, 0), box(5, 5), null],
])("an arrow %s", (_, from, to, ends) => {
  expect(endsOf(from, to)).toBe(ends);
});

test("arrows there and back lie apart", () => {
  // The bows lie 40 px to either side of the centres, which puts the middles at -12 and 32, 44 px
  // apart.
  const middle = (from: Box, to: Box) => arrowBetween(from, to, 0.2)!.middle.y;
  expect(Math.abs(middle(box(0, 0), box(200, 0)) - middle(box(200, 0), box(0, 0)))).toBeGreaterThan(20);
});
