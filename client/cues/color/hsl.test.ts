/*
 * Checks how written colours are read into hue, saturation and lightness, and how two of them are
 * mixed.
 */
import { expect, test } from "vitest";
import { hslToCSS, interpolateHSL, readColour } from "./hsl.ts";

test.each([
  ["green", "hsl(120.0, 100.0%, 50.0%)"],
  [" Pink ", "hsl(330.0, 100.0%, 75.0%)"],
  ["#abc", "hsl(210.0, 25.0%, 73.3%)"],
  ["#AABBCC", "hsl(210.0, 25.0%, 73.3%)"],
  ["rgb(255, 0, 0)", "hsl(0.0, 100.0%, 50.0%)"],
  ["rgb(255,0,128)", "hsl(329.9, 100.0%, 50.0%)"],
  ["hsl(400, 50, 50%)", "hsl(40.0, 50.0%, 50.0%)"],
  ["#aabbccdd", null],
  ["gold", null],
  ["url(#shade)", null],
])("%s is %s", (written, css) => {
  const colour = readColour(written);
  expect(colour && hslToCSS(colour)).toBe(css);
});

// Magenta to orange is 30 - 300 = -270, so the shorter way is +90 and its half gives 345. Red and
// cyan lie 180 apart: 0 + 90 and 180 - 90 both give 90.
test.each([
  ["red", "blue", 0.5, 300],
  ["magenta", "orange", 0.5, 345],
  ["red", "cyan", 0.5, 90],
  ["cyan", "red", 0.5, 90],
])("from %s to %s, %f of the way, the hue is %i", (from, to, share, hue) => {
  expect(interpolateHSL(readColour(from)!, readColour(to)!, share).h).toBe(hue);
});
