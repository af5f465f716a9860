import { afterEach, expect, test } from "vitest";
import { makeTestRun } from "../../animation/animationForTests.ts";
import { defineElementCue } from "../../animation/elementCue.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { noteSource } from "../../score/drawingSource.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { takeUpCueTexts } from "./takeUpCueTexts.ts";

defineElementCue("cueRotate", "rotate", { plan: () => ({ mode: "" }), begin: makeTestRun });
afterEach(() => replaceDrawingScope(null));

test("an animation moves again once another has given up its name", async () => {
  replaceDrawingScope(makeScope());
  const content = (second: string) =>
    `<rect id="one" width="9" height="9" data-velmora="rotate(uid:wheel)"/><rect id="two" width="9" height="9"${second}/>`;
  const svg = await openScore(content(""));
  const text = (second: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content(second)}</svg>`;
  noteSource(svg, { file: "score.svg", text: text("") });
  for (const [cue, owner] of [
    ["rotate(uid:wheel)", "two"],
    ["rotate(uid:other)", "one"],
  ]) {
    expect(await takeUpCueTexts(svg, text(` data-velmora="${cue}"`))).toBe(true);
    expect(velmoraAnimRegistry["wheel"]?.el.id).toBe(owner);
  }
});
