import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { pass, testInOwnTime } from "../../animation/animationForTests.ts";
import "../../cues/rotate/rotate.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { noteSource, sourceOf } from "../../score/drawingSource.ts";
import { changeDrawing } from "./changeDrawing.ts";
import { compareDrawings } from "./compareDrawings.ts";

testInOwnTime();

const drawn = (wheel: string) => `<svg xmlns="http://www.w3.org/2000/svg">${wheel}</svg>`;
const wheel = (cue: string, x = 100) =>
  `<rect id="wheel" x="${x}" width="20" height="20" data-velmora="${cue}"/><rect width="9" height="9"/>`;

test("a wheel that somebody adjusts turns on from where it is, at its new speed, about its new middle and in a new group", async () => {
  const svg = await openScore(wheel(""));
  noteSource(svg, { file: "score.svg", text: drawn(wheel("")) });
  const save = async (saved: string) => {
    const source = sourceOf(svg)!;
    await changeDrawing(svg, source, compareDrawings(readDrawing(source.text), readDrawing(drawn(saved)))!);
  };
  const seen: string[] = [];
  for (const saved of [
    wheel("rotate(dur:10)"),
    wheel("rotate(dur:20)"),
    wheel("rotate(dur:20)", 300),
    `<g id="group">${wheel("rotate(dur:20)", 300)}</g>`,
  ]) {
    await save(saved);
    await pass(2);
    const { transform, transformOrigin } = svg.querySelector<SVGElement>(".velmora-anim-rotate")!.style;
    seen.push(`${transform} about ${transformOrigin}`);
  }
  expect(seen).toEqual([
    "rotate(72deg) about 110px 10px",
    "rotate(108deg) about 110px 10px",
    "rotate(144deg) about 310px 10px",
    "rotate(180deg) about 310px 10px",
  ]);
});
