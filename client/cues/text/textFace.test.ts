/*
 * Checks `readStyle` and `faceOf` together, from a written style to the letter size, line distance
 * and alignment.
 */
import { expect, test } from "vitest";
import { faceOf, readStyle } from "./textFace.ts";

test.each([
  ["", 12, 16.8, "left"],
  ["font-size:1.4px;line-height:1.5", 1.4, 2.1, "left"],
  ["Font-Size : 20px; line-height: 150%; text-align: center;", 20, 30, "center"],
  ["font-size:0; line-height:18px", 12, 18, "left"],
  ["font-size:10px; line-height:normal", 10, 14, "left"],
])("%j gives letters of %d units and lines %d apart", (style, fontSize, lineHeight, align) => {
  const face = faceOf(readStyle(style));
  // Line heights are compared loosely because products such as 1.4 * 1.5 may be rounded.
  expect(face).toEqual({ fontSize, lineHeight: expect.closeTo(lineHeight), align });
});
