/*
 * Three rects share the id “r”: one drawn in the score's file, its copy through use(own), and a
 * copy of a block from another drawing. A saved cue is followed through them: the first two take
 * it, while the foreign one keeps what it had.
 */
import { afterEach, expect, test } from "vitest";
import { readDrawing } from "../../../../common/drawing/drawing.ts";
import { makeScope } from "../../../core/scope.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { changeDrawing } from "../../../projects/saved/changeDrawing.ts";
import { compareDrawings } from "../../../projects/saved/compareDrawings.ts";
import { noteSource, sourceOf } from "../../../score/drawingSource.ts";
import { expandDrawing } from "../../../score/macros/expandDrawing.ts";
import { handleUse, registerReuseBlocks } from "../../../score/macros/reuseBlocks.ts";
import { parseScore } from "../../../score/parseScore.ts";
import { replaceDrawingScope } from "../../../state/project.ts";
import { writtenElementOf } from "./writtenElements.ts";

afterEach(() => replaceDrawingScope(null));

const drawn = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

test("of shapes with one name, a saved cue belongs to those that were drawn in its file, and to their copies", async () => {
  replaceDrawingScope(makeScope());
  const rect = `<rect id="r" width="9" height="9" data-velmora="osc(addr:a)"/>`;
  // This block is not in the text noted for the score, so its copy has no written element and its
  // cue reads as undefined.
  registerReuseBlocks(parseScore(drawn(`<g id="reuse(menu)">${rect}</g>`)));
  const content = `<g id="reuse(own)">${rect}</g><g><path id="use(own)"/></g><g><path id="use(menu)"/></g>`;
  const svg = await openScore(content);
  // Shown elements are paired with those of the text by their order, so the source is noted before
  // expansion adds copies.
  noteSource(svg, { file: "score.svg", text: drawn(content) });
  await expandDrawing(svg);
  const [original, copy, foreign] = [...svg.querySelectorAll("rect")];
  const cueOf = (element?: Element) => writtenElementOf(element!, svg)?.cue;
  expect([original, copy, foreign].map(cueOf)).toEqual(["osc(addr:a)", "osc(addr:a)", undefined]);

  const source = sourceOf(svg)!;
  // The rect stands only once in the text, so this one replacement is the whole difference between
  // the two drawings.
  const saved = source.text.replace("addr:a", "addr:b");
  await changeDrawing(svg, source, compareDrawings(readDrawing(source.text), readDrawing(saved))!);
  const shown = [original, copy, foreign].map((element) => element?.getAttribute("data-velmora"));
  expect(shown).toEqual(["osc(addr:b)", "osc(addr:b)", "osc(addr:a)"]);
  // A group added after the save shows that the block itself has the new cue, not just the shapes
  // already on the screen.
  const later = document.createElementNS("http://www.w3.org/2000/svg", "g");
  svg.append(later);
  expect(handleUse("own", later, svg)?.innerHTML).toContain("osc(addr:b)");
});
