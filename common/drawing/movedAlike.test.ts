import { expect, test } from "vitest";
import { readDrawing } from "./drawing.ts";
import { fewPlaces, findMove, placesIn } from "./movedAlike.ts";

const page = (viewBox: string, content: string, size = "") =>
  `<svg viewBox="${viewBox}"${size}>${content}</svg>`;
const shapes = (by: number) =>
  `<g transform="rotate(90)"><path id="a" d="M${10} ${-20 - by} h9"/></g><circle cx="${30 + by}"/><rect id="c" x="${40 + by}" y="5"/><text id="d" transform="matrix(1 0 0 1 ${by} 0)">one</text>`;
const layer = (by: number) => `<g transform="translate(${by})">${shapes(0)}</g>`;
const SMALL = page("0 0 1000 100", shapes(0));

test.each([
  ["as it was", SMALL, null],
  ["longer at its end", page("0 0 2000 100", shapes(0)), null],
  ["longer at its beginning, by new numbers", page("0 0 1500 100", shapes(500)), [500, 500]],
  ["by its layer", page("0 0 1500 100", layer(500)), [500, 500]],
  ["by the page alone", page("-500 0 1500 100", shapes(0)), [0, 500]],
  ["with something new in it", page("0 0 1500 100", `${shapes(500)}<rect id="new" x="1"/>`), [500, 500]],
  [
    "with its shapes moved apart",
    page("0 0 1500 100", shapes(500).replace("540", "700").replace("530", "9")),
    null,
  ],
  ["in another unit", page("0 0 1500 100", shapes(500), ` width="15mm"`), null],
])("a drawing that is saved %s", (_, now, expected) => {
  const move = findMove(fewPlaces(placesIn(readDrawing(SMALL))!), placesIn(readDrawing(now))!);
  expect(move && [move.drawn.x, move.world.x].map(Math.round)).toEqual(expected);
  expect(move?.world.y ?? 0).toBeCloseTo(0);
});

const dots = (...places: readonly number[]) =>
  page("0 0 6000 100", places.map((x) => `<circle cx="${100 * x}" cy="9"/>`).join(""));
const ROW = Array.from({ length: 59 }, (_, at) => at + 1);

test.each([
  ["loses its first one", ROW.slice(1), null],
  ["has a new one at its beginning", [0, ...ROW], null],
  ["goes on by one and a half", ROW.map((x) => x + 1.5), 150],
])("a row of even dots without names that %s", (_, now, expected) => {
  const [before, after] = [ROW, now].map((places) => placesIn(readDrawing(dots(...places)))!);
  expect(findMove(fewPlaces(before!), after!)?.drawn.x ?? null).toBe(expected);
});
