/*
 * Plays colour cues on one drawn rectangle and compares what is painted with what is expected at
 * given times. The first table follows hues and colours over time, the second looks at which
 * paints are taken when no target is named, and the last test follows the element's own colours
 * until it has them back.
 */
import { expect, test } from "vitest";
import { pass, seeAt, testInOwnTime } from "../../animation/animationForTests.ts";
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { readColour } from "./hsl.ts";
import "./color.ts";

testInOwnTime();

const open = (cue: string, look = 'fill="#ff0000"') =>
  openScore(`<rect id="a" data-velmora="${cue}" x="100" width="40" height="20" ${look}/>`);
/** Hue, saturation and lightness, as whole numbers. */
const paint = (name: "fill" | "stroke" = "fill") => {
  // Reads the inline style alone, so a `fill` attribute counts as null until a cue paints.
  // Browsers give the colour back as rgb, which is why the numbers are rounded; a hue of 359.9
  // would round to 360 and is shown as 0.
  const colour = readColour(document.getElementById("a")!.style[name]);
  return colour && `${Math.round(colour.h) % 360} ${Math.round(colour.s)} ${Math.round(colour.l)}`;
};

// In `hue(120, 240)` over 6 seconds, second 3 is half way, 120 + 60 = 180, and second 7 is one
// second into the next round, 120 + 20 = 140.
test.each<[cue: string, colours: Record<number, string | null>]>([
  ["color(hue(120, 240), dur:6)", { 0: null, 3: "180 100 50", 5.5: "230 100 50", 7: "140 100 50" }],
  ["color(hue, loop:1, dur:2)", { 1: "180 100 50", 9: "0 100 50" }],
  ["colour([red, blue])", { 0: "0 100 50", 0.5: "300 100 50", 1: "240 100 50", 2: "0 100 50" }],
  ["color([red, yellow, blue], loop:1)", { 1: "60 100 50", 2: "240 100 50", 3: "0 100 50", 9: "0 100 50" }],
  ["color([red, yellow, blue], loop:1, mode:alt)", { 1.5: "150 100 50", 2: "240 100 50", 9: "240 100 50" }],
  ["color([red, yellow, blue], mode:alt)", { 3: "60 100 50", 4: "0 100 50", 5: "60 100 50" }],
  [
    "color([red, blue], mode:step)",
    { 0.4: "0 100 50", 0.6: "240 100 50", 1.4: "240 100 50", 1.6: "0 100 50" },
  ],
  [
    "color(Pseq(red, blue, 2), dur:[1, 2])",
    { 1: "240 100 50", 2: "300 100 50", 4: "240 100 50", 9: "240 100 50" },
  ],
  ["color(gold, dur:2)", { 0: null, 1: "25 100 50", 2: "51 100 50", 5: "51 100 50" }],
])("%s", async (cue, colours) => {
  await open(cue);
  expect(await seeAt(colours, paint)).toEqual(colours);
});

test.each([
  ['fill="none" stroke="#000"', ["none", "rgb(0, 255, 0)"]],
  ['fill="#000"', ["rgb(0, 255, 0)", "none"]],
  ['fill="#000" stroke="#fff"', ["rgb(0, 255, 0)", "rgb(0, 255, 0)"]],
])("a shape with %s is coloured as it is drawn", async (look, paints) => {
  await open("color([green])", look);
  const { fill, stroke } = getComputedStyle(document.getElementById("a")!);
  expect([fill, stroke]).toEqual(paints);
});

test("it colours what it is asked to, and the element takes its own colours back with its drawing", async () => {
  await open("color([lime], target:stroke, trig:playhead)", 'style="fill: teal; stroke: navy"');
  const { style } = document.getElementById("a")!;
  expect([style.fill, paint("stroke")]).toEqual(["teal", "120 100 50"]);
  play(50, 110);
  await pass(0.5);
  jump(0);
  // The jump back before the cue ends its run, but the entry stays in the registry until the
  // drawing goes.
  expect(velmoraAnimRegistry["a"]!.cfg._anim).toBeNull();
  replaceDrawingScope(null);
  expect([style.fill, style.stroke]).toEqual(["teal", "navy"]);
  expect(velmoraAnimRegistry).toEqual({});
});
