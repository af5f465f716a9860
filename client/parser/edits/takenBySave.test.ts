import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { bringBack } from "./bringBack.ts";
import { findTaken } from "./takenBySave.ts";

const drawn = (content: string) => `<svg xmlns:inkscape="urn:i">${content}</svg>`;
const FULL = drawn(
  `<rect id="a" inkscape:label="osc(addr:a)"/><path id="osc(addr:b)" d="M0 0h9"/><g id="c" data-velmora="stop()"/>`,
);

test.each([
  [
    "names dropped with their cues",
    /( inkscape:label="[^"]*"| id="osc[^"]*")/g,
    "",
    2,
    ["osc(addr:a)", "osc(addr:b)"],
  ],
  ["a shape taken away with its cue", /<rect.*?>/, "", 1, []],
  ["another cue", "stop()", "pause(2)", 0, []],
  ["a cue that has become an attribute", 'inkscape:label="', 'data-velmora="', 0, []],
  ["a shape moved and renamed", 'id="c"', 'id="d" transform="scale(2)"', 0, []],
] as const)("%s", (_, from, to, count, bare) => {
  const saved = FULL.replace(from, to);
  const taken = findTaken(readDrawing(FULL), readDrawing(saved), "score.svg");
  expect(taken.count).toBe(count);
  expect(taken.bare.map(({ change }) => "value" in change && change.value)).toEqual(bare);

  const lostNow = (text: string) =>
    bringBack(
      readDrawing(text),
      "score.svg",
      taken.bare.map((edit) => ({ ...edit, lost: "again" as const })),
    );
  const again = lostNow(saved);
  expect(findTaken(readDrawing(FULL), readDrawing(again.svg), "score.svg").bare).toEqual([]);
  // Saved once more with its names, it misses nothing.
  expect(lostNow(FULL).edits.some(({ lost }) => lost)).toBe(false);
});

test("a drawing saved without its program's own notes gets its names and layers back, with their namespace", () => {
  const layer = (notes: string, mark: string) =>
    `<g id="layer1"${notes}><rect id="r" x="9"${mark}/><rect id="river" x="1"/></g></svg>`;
  const full = `<svg xmlns:inkscape="urn:i">${layer(' inkscape:groupmode="layer" inkscape:label="Violin"', ' inkscape:label="rehearsal_B"')}`;
  const plain = readDrawing(`<svg>${layer("", "")}`);
  const { bare, isSlip } = findTaken(readDrawing(full), plain, "score.svg");
  expect(isSlip).toBe(true);
  const lost = bare.map((edit) => ({ ...edit, lost: "again" as const }));
  const again = readDrawing(bringBack(plain, "score.svg", lost).svg);
  expect(again.root.attributes["xmlns:inkscape"]).toMatch(/^http/);
  expect(findTaken(readDrawing(full), again, "score.svg").count).toBe(0);
  // The program has named the only layer itself, and nobody misses that.
  const unmarked = readDrawing(full.replace(' inkscape:label="rehearsal_B"', ""));
  expect(findTaken(unmarked, plain, "score.svg")).toMatchObject({ count: 2, isSlip: false });
  // One name that a composer takes away has gone on purpose.
  const renamed = readDrawing(full.replace(' inkscape:label="rehearsal_B"', ""));
  expect(findTaken(readDrawing(full), renamed, "score.svg")).toMatchObject({ count: 1, isSlip: false });
});
