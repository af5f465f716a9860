import { expect, test } from "vitest";
import { lengthOf, rulerFor } from "./boxes.ts";
import { livelyIn } from "./livelyElements.ts";
import { sortDrawing } from "./sortDrawing.ts";

const at = (id: string, x: number, more = "") => `<rect id="${id}" x="${x}" width="10" height="10" ${more}/>`;
const CUE = 'data-velmora="osc(addr:note)"';

/** What is shown as pictures, then what stays. */
const CASES: Readonly<Record<string, readonly [drawing: string, sorted: string | null]>> = {
  "a group as a whole": [`<g id="layer">${at("a", 0)}${at("b", 20)}</g>`, "layer |"],
  "a group around a cue is taken apart": [
    `<g transform="scale(1)">${at("a", 0)}${at("cue", 50, CUE)}${at("b", 90)}</g>`,
    "a b | cue",
  ],
  "what covers a cue would be covered by it": [
    `${at("under", 50)}${at("cue", 50, CUE)}${at("over", 55)}${at("above", 60)}${at("beside", 90)}`,
    "under beside | cue over above",
  ],
  "a faint group is one thing": [
    `<g id="faint" opacity="0.5">${at("a", 0)}${at("cue", 50, CUE)}</g>`,
    "| faint",
  ],
  "a shape that a cue names": [`${at("lamp", 0)}${at("cue", 50, 'data-velmora="fade(lamp)"')}`, "| lamp cue"],
  "a shape that moves by itself": [
    `<rect id="a" width="9" height="9"><set attributeName="x"/></rect>`,
    "| a",
  ],
  "a text, but not what is around it": [
    `<g>${at("a", 0)}<text id="word" y="9">A</text>${at("b", 90)}</g>`,
    "a b | word",
  ],
  "what mixes its colours with what is no picture": [
    `${at("cue", 50, CUE)}${at("a", 55, 'style="mix-blend-mode:multiply"')}`,
    null,
  ],
  "rules that count the shapes": [`<style>rect:nth-child(2){fill:red}</style>${at("a", 0)}`, null],
};

test.each(Object.entries(CASES))("%s", (_, [content, sorted]) => {
  document.body.innerHTML = `<svg viewBox="0 0 100 50" style="width: 400px">${content}</svg>`;
  const drawing = document.querySelector("svg")!;
  const boxOf = rulerFor(drawing);
  const found = sortDrawing(drawing, {
    lively: livelyIn(drawing),
    boxOf,
    reachOf: boxOf,
    isLong: (box) => lengthOf(box) > 100,
  });
  const ids = (elements: readonly Element[]) => elements.map(({ id }) => id).join(" ");
  const seen = found && `${ids(found.still.map(({ element }) => element))} | ${ids(found.shapes)}`.trim();
  expect(seen).toBe(sorted);
});
