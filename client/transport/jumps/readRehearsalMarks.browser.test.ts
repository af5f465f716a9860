import { expect, test } from "vitest";
import { openScore } from "../../engine/scoreForTests.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import { readRehearsalMarks } from "./readRehearsalMarks.ts";

/** What a drawing program makes of the names that its composer has typed. */
const DRAWN = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:inkscape="inkscape" xmlns:serif="serif">
  <g id="layer1" inkscape:groupmode="layer" inkscape:label="rehearsal_marks">
    <rect id="rect8" inkscape:label="rehearsal_A" x="100" width="5" height="5"/>
  </g>
  <rect id="rehearsal_x5F_B" x="200" width="5" height="5"/>
  <path id="path9" inkscape:label="by the river"/>
  <path id="my_x5F_river"/>
  <path id="river-2" data-name="river"/>
  <path id="river1" serif:id="fluß"/>
  <path id="boat" inkscape:label="river"/>
</svg>`;

test("marks and shapes go by the names that their composer gave them in any drawing program", async () => {
  const score = await openScore("");
  const { documentElement } = new DOMParser().parseFromString(DRAWN, "image/svg+xml");
  score.append(...documentElement.children);
  readRehearsalMarks(score);
  expect(marks.rehearsalMarks).toEqual({ A: { x: 100 }, B: { x: 200 } });

  const names = ["by the river", "my_river", "river", "fluß", "boat", "brook"];
  const found = names.map((name) => shapeNamed(score, name)?.id);
  expect(found).toEqual(["path9", "my_x5F_river", "river-2", "river1", "boat", undefined]);
});
