import { expect, test } from "vitest";
import { sameShapes } from "./drawnScore.ts";

const score = (scoreWidth: number, start: number, length: number, breadth: number, shapes?: number[]) => ({
  scoreWidth,
  drawn: { start, length, breadth, shapes },
});
const before = score(6000, 0, 6000, 800, [0, 20, 500, 900]);

test.each([
  ["music was added at its end", score(9000, 0, 9000, 800), 600],
  ["music was added at its beginning", score(7000, -1000, 7000, 800), 1600],
  [
    "a page made larger at its beginning moved them",
    score(7000, 0, 7000, 800, [1000, 1020, 1500, 1900]),
    1600,
  ],
  ["a staff was added below", score(6000, 0, 6000, 1000), 600],
  ["music and a staff were added", score(9000, 0, 9000, 1000), 600],
  ["its shapes have all become twice as large", score(12_000, 0, 12_000, 1600, [0, 40, 1000, 1800]), 1200],
  ["its page alone has become twice as large", score(12_000, 0, 12_000, 1600, [0, 20, 500, 900, 7000]), 600],
  ["it says in millimetres how long it is", score(1587.5, 0, 6000, 800), 158.75],
  ["it was saved in millimetres", score(1587.5, 0, 1587.5, 211.667), 158.75],
  ["its music was moved on the same page", score(6000, 0, 6000, 800, [200, 220, 700, 1100]), 600],
  ["its file says nothing of its size", { scoreWidth: 12_000, drawn: null }, 1200],
])("the same shapes are found in a drawing when %s", (_, now, x) => {
  expect(sameShapes(600, before, now)).toBeCloseTo(x);
});

test("the first of many even dots is no more than that one", () => {
  const dots = Array.from({ length: 40 }, (_, at) => 100 * at);
  const [all, less] = [dots, dots.slice(1)].map((shapes) => score(6000, 0, 6000, 800, shapes));
  expect(sameShapes(600, all!, less!)).toBe(600);
});
