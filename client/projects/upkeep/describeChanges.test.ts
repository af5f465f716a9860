import { expect, test } from "vitest";
import { readDrawing } from "../../../common/drawing/drawing.ts";
import { compareDrawings } from "../saved/compareDrawings.ts";
import { describeChanges } from "./describeChanges.ts";

const drawing = (content: string) => readDrawing(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`);
const SUN = '<circle id="sun" r="9"/>';
const MOON = '<circle id="moon" r="3"/>';
const turning = SUN.replace("/", ' data-velmora="rotate(90)"/');

test.each([
  ["a cue", SUN + MOON, turning + MOON, "rotate(90)"],
  ["no cue any more", turning + MOON, SUN + MOON, "without rotate(90)"],
  ["a shape more", SUN, SUN + MOON, "1 new shape"],
  ["a shape with a cue more", MOON, turning + MOON, "rotate(90) · 1 new shape"],
  ["one whose name is its cue", MOON, `<g id="osc_x28_addr:a_x29_"/>${MOON}`, "osc(addr:a) · 1 new shape"],
  ["one less, another one larger", SUN + MOON, SUN.replace("9", "8"), "1 shape taken away · 1 shape changed"],
  ["a line break", SUN + MOON, `${SUN}\n${MOON}`, "looks the same"],
])("a version with %s is told by that", (_, before, now, text) => {
  expect(describeChanges(compareDrawings(drawing(before), drawing(now)))).toBe(text);
});
