/*
 * Checks that a press on drawn notes leads back to the tiny rect that carries their cue, and that
 * one on the middle of the score finds nothing.
 */
import { expect, test } from "vitest";
import "../../../cues/notation/notationCue.ts";
import { openScore } from "../../../engine/scoreForTests.ts";
import { endCueScope } from "../../../state/cueScope.ts";
import { elementsAt } from "./elementsAt.ts";
import { seenFor } from "./seenFor.ts";

test("a press on written music means the shape that carries its cue, however small that is", async () => {
  const cue = "notation(pitches:'~D4 ~F4', click:0)";
  const svg = await openScore(`<rect id="tune" data-velmora="${cue}" x="50" y="30" width="1" height="1"/>`);
  const chosenAt = (element: Element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return elementsAt({ clientX: x + width / 2, clientY: y + height / 2 }, svg).map(({ id }) => id);
  };
  const [first, last] = svg.querySelectorAll(".notation-note");
  expect([first!, last!, svg].map(chosenAt)).toEqual([["tune"], ["tune"], []]);

  // Its cue is about to be another one.
  const tune = svg.querySelector("#tune")!;
  // Once the scope has ended, no notation belongs to the element, so seenFor falls back to the
  // element itself.
  endCueScope(tune);
  expect(seenFor(tune)).toBe(tune);
});
