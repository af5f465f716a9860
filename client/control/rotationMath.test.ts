/*
 * Checks the angle arithmetic of rotation handles with plain numbers: from a pointer's place to an
 * angle, from there to a stop, and to a kept value and back.
 */
import { expect, test } from "vitest";
import {
  constrainRotation,
  denormalizeRotation,
  normalizeRotation,
  parseHmode,
  parseRotRange,
  rotationTowards,
} from "./rotationMath.ts";

// As y grows downwards, 12 o'clock is [0, -1]: drawn at -90, less 120 is -210, which wraps to 150.
test.each([
  ["at 7 o'clock", [-5, 8.66], 0],
  ["at 9 o'clock", [-1, 0], 60],
  ["at 12 o'clock", [0, -1], 150],
  ["at 3 o'clock", [1, 0], 240],
  ["at 6 o'clock", [0, 1], 330],
])("a finger %s turns a handle there", (_, [x, y], angle) => {
  const turned = rotationTowards({ x, y } as DOMPoint, { x: 0, y: 0 } as DOMPoint);
  // An angle a hair below 0 would read as nearly 360; the small shift carries it over the seam.
  expect((turned + 0.01) % 360).toBeCloseTo(angle, 1);
});

// From 120, a pull to 340 is 70 past the upper stop but 20 from the lower, so 0 holds it. From
// 270, a pull to 350 stays at 270 although 0 is nearer.
test.each([
  ["anywhere in the arc, from anywhere", 200, 0, 200],
  ["past the upper stop", 290, 260, 270],
  ["past the lower stop", 350, 10, 0],
  ["into the gap from the middle", 340, 120, 0],
  ["on through the gap from the upper stop", 350, 270, 270],
  ["on through the gap from the lower stop", 280, 0, 0],
])("a limited handle pulled %s", (_, angle, previous, expected) => {
  expect(constrainRotation(angle, "limited", 270, previous)).toBe(expected);
});

test("what a preset has kept gives its angle back", () => {
  for (const [mode, range] of [
    ["limited", 270],
    ["continuous", 360],
  ] as const)
    expect(denormalizeRotation(normalizeRotation(150, mode, range), mode, range)).toBeCloseTo(150);
  expect(normalizeRotation(150, "limited", 270)).toBeCloseTo(0.556, 3);
});

test("modes and ranges are read as written, one text for all handles or a list", () => {
  expect(parseHmode("Limited", 2)).toEqual(["limited", "limited"]);
  expect(parseHmode(["continuous"], 2)).toEqual(["continuous", ""]);
  expect([parseRotRange(undefined, "limited"), parseRotRange(undefined, ""), parseRotRange(90, "")]).toEqual([
    270, 360, 90,
  ]);
});
