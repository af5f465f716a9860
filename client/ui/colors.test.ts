/*
 * Checks the colour helpers by fixed examples, including text that is no colour. For dark mode it
 * sends each colour through colorBeforeDarkMode and then through a model of the browser's filter,
 * so the expected value is what a viewer would see.
 */
import { expect, test } from "vitest";
import { colorBeforeDarkMode, darkenColor, getContrastTextColor, hexToRgb, rgbToHex } from "./colors.ts";

test("reads six digits and nothing else", () => {
  expect(["FF9999", "#ff9999", "#f99", "#ff9999cc", "red"].map(hexToRgb)).toEqual([
    { r: 255, g: 153, b: 153 },
    { r: 255, g: 153, b: 153 },
    null,
    null,
    null,
  ]);
});

// 255 * 0.85 is 216.75, rounded to 217 or d9; 153 * 0.85 gives 130 or 82.
test("darkens what it can read", () => {
  expect([darkenColor("#ff9999", 0.15), darkenColor("red")]).toEqual(["#d98282", "red"]);
});

// The two greys lie on either side of one half: 136 / 255 is 0.533, 127 / 255 is 0.498. Unreadable
// text counts as light.
test.each([
  ["#ff4444", "#ffffff"],
  ["#888888", "#000000"],
  ["#7f7f7f", "#ffffff"],
  ["what?", "#000000"],
])("writes on %s in %s", (background, text) => {
  expect(getContrastTextColor(background)).toBe(text);
});

test.each([
  ["white ink stays white", "#ffffff", "#ffffff"],
  ["blue", "#44aaff", "#44aaff"],
  ["a pale red marker", "#ff9999", "#ff9999"],
  ["green is a little softer", "#44ff88", "#6fd092"],
  ["yellow is golden", "#ffcc00", "#bfa94f"],
  ["black becomes light, as the notes do", "#000000", "#ffffff"],
  ["what is no colour stays as it is", "red", "red"],
])("in the dark, %s", (_, hex, shown) => expect(inDarkMode(colorBeforeDarkMode(hex))).toBe(shown));

/** As browsers paint "invert(1) hue-rotate(180deg)". */
function inDarkMode(hex: string): string {
  const rgb = hexToRgb(hex);
  if (!rgb) return hex;
  const [r, g, b] = [255 - rgb.r, 255 - rgb.g, 255 - rgb.b];
  const light = 0.213 * r + 0.715 * g + 0.072 * b;
  // Half a turn of the hue mirrors each channel about the lightness; what falls outside 0 to 255
  // is cut off.
  const turned = [r, g, b].map((channel) => Math.max(0, Math.min(255, 2 * light - channel)));
  return rgbToHex(turned[0]!, turned[1]!, turned[2]!);
}
