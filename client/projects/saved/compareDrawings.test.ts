/*
 * Each row compares two small drawings and checks which elements count as altered, removed or
 * placed, then that the text change turns the former text into the saved one and that the order
 * leaves out former elements only where some were removed.
 */
import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { compareDrawings } from "./compareDrawings.ts";

const drawn = (content: string) => `<svg xmlns:i="urn:i">\n${content}\n</svg>`;
const A = `<rect id="a"/>`;
const B = `<g id="b"><path d="M0 0"/><text>one</text></g>`;
const C = `<circle r="1"/>`;

const numberOf = (element: { from: number } | { added: number } | null) =>
  element && ("from" in element ? element.from : `new ${element.added}`);

// Numbers run in document order from the root at 0: A is 1, B is 2 with its path 3 and text 4, and
// C after both is 5. A row names only the lists that are not empty. In "other words" the new text
// goes into 2, after 3.
test.each([
  ["another cue", A + B + C, A + B + C.replace("/>", ` data-velmora="osc(addr:a)"/>`), { altered: [5] }],
  ["a first id and another size", A + C + C, A + C + C.replace(`r="1"`, `id="c" r="2"`), { altered: [3] }],
  ["other names", A + B, (A + B).replaceAll(`id="`, `id="new-`), { altered: [1, 2] }],
  ["other blanks and notes", A + B, `${A}\n<!-- b -->\n${B}`, {}],
  ["something in the middle", A + C, A + B + C, { placed: [["new 0", 0, 1]] }],
  ["something less", A + B + C, A + C, { removed: [2] }],
  ["the last one lowered to the ground", A + B + C, C + A + B, { placed: [[5, 0, null]] }],
  ["other words", A + B, A + B.replace("one", "two"), { removed: [4], placed: [["new 0", 2, 3]] }],
  ["the line of a sound's reach", A + B, `${A}<g data-extent-for="a"><path/></g>${B}`, {}],
] as const)("%s", (_, before, now, expected) => {
  const [former, saved] = [drawn(before), drawn(now)];
  const { altered, removed, placed, order, text } = compareDrawings(readDrawing(former), readDrawing(saved))!;
  expect({
    altered: altered.map(({ index }) => index),
    removed: removed.map(({ index }) => index),
    placed: placed.map(({ element, parent, after }) => [numberOf(element), parent, numberOf(after)]),
  }).toEqual({ altered: [], removed: [], placed: [], ...expected });
  expect(former.slice(0, text.start) + text.now + former.slice(text.end)).toBe(saved);
  // Stretches count former elements alone: without B, 0, 1 and 5 are kept, so 3 of 6 are gone.
  const kept = order.flatMap((part) => ("from" in part ? part.count : []));
  const gone = readDrawing(former).elements.length - kept.reduce((sum, count) => sum + count, 0);
  expect(gone > 0).toBe("removed" in expected);
});
