import { expect, test } from "vitest";
import { darkenColor, getContrastTextColor, hexToRgb } from "./colors.ts";

test("reads six digits and nothing else", () => {
  expect(["FF9999", "#ff9999", "#f99", "#ff9999cc", "red"].map(hexToRgb)).toEqual([
    { r: 255, g: 153, b: 153 },
    { r: 255, g: 153, b: 153 },
    null,
    null,
    null,
  ]);
});

test("darkens what it can read", () => {
  expect([darkenColor("#ff9999", 0.15), darkenColor("red")]).toEqual(["#d98282", "red"]);
});

test.each([
  ["#ff4444", "#ffffff"],
  ["#888888", "#000000"],
  ["#7f7f7f", "#ffffff"],
  ["what?", "#000000"],
])("writes on %s in %s", (background, text) => {
  expect(getContrastTextColor(background)).toBe(text);
});
