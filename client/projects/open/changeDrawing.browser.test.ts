/*
 * Saves a drawing twice and checks which element holds an animation's name after each change. Each
 * round compares the source text with the saved text, applies the difference to the mounted score,
 * and looks the name up in the registry.
 */
import { afterEach, expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { makeTestRun } from "../../animation/animationForTests.ts";
import { defineElementCue } from "../../animation/elementCue.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { noteSource, sourceOf } from "../../score/drawingSource.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { changeDrawing } from "./changeDrawing.ts";
import { compareDrawings } from "./compareDrawings.ts";

defineElementCue("cueRotate", "rotate", { plan: () => ({ mode: "" }), begin: makeTestRun });
afterEach(() => replaceDrawingScope(null));

test("an animation moves again once another has given up its name", async () => {
  replaceDrawingScope(makeScope());
  const content = (second: string) =>
    `<rect id="one" width="9" height="9" data-velmora="rotate(uid:wheel)"/><rect id="two" width="9" height="9"${second}/>`;
  const svg = await openScore(content(""));
  const text = (second: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content(second)}</svg>`;
  noteSource(svg, { file: "score.svg", text: text("") });
  // First "two" takes the name wheel as well and becomes its holder. Then "two" is renamed to
  // other, and wheel must return to "one", although the cue text of "one" never changed.
  for (const [cue, owner] of [
    ["rotate(uid:wheel)", "two"],
    ["rotate(uid:other)", "one"],
  ]) {
    // Fetched anew in each round, because changeDrawing notes the saved text as the source for the
    // next comparison.
    const source = sourceOf(svg)!;
    const saved = text(` data-velmora="${cue}"`);
    const changes = compareDrawings(readDrawing(source.text), readDrawing(saved))!;
    expect((await changeDrawing(svg, source, changes))?.text).toBe(saved);
    expect(velmoraAnimRegistry["wheel"]?.el.id).toBe(owner);
  }
});
