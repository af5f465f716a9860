import { expect, test } from "vitest";
import { type Box, composeMatrix, fitMatrix, invertMatrix, placeRect, readPinSize } from "./screenRules.ts";

const SCREEN: Box = { x: 0, y: 0, width: 1000, height: 500 };
const TITLE: Box = { x: 40, y: 70, width: 200, height: 50 };

test.each<[string, string | undefined, number, string, Box]>([
  ["fits inside the margins", undefined, 50, "center", { x: 50, y: 137.5, width: 900, height: 225 }],
  ["covers them both ways", "cover", 50, "centre", { x: -300, y: 50, width: 1600, height: 400 }],
  ["is as large as drawn", "actual", 8, "top", { x: 400, y: 8, width: 200, height: 50 }],
  ["takes a share of the width", "15%", 24, "bottomright", { x: 826, y: 438.5, width: 150, height: 37.5 }],
  ["fits when its size cannot be read", "huge", 0, "left", { x: 0, y: 125, width: 1000, height: 250 }],
])("an element on the screen %s", (_, size, margin, anchor, box) => {
  expect(placeRect(TITLE, SCREEN, { anchor, size: readPinSize(size), margin })).toEqual(box);
});

test("a frame's matrix is undone, unless it has collapsed", () => {
  const frame = { a: 0, b: 2, c: -3, d: 0, e: 70, f: -20 };
  const target = { x: 10, y: 20, width: 400, height: 25 };
  const shown = composeMatrix(frame, composeMatrix(invertMatrix(frame)!, fitMatrix(TITLE, target)));
  expect(shown.a * TITLE.x + shown.e).toBeCloseTo(target.x);
  expect(shown.d * (TITLE.y + TITLE.height) + shown.f).toBeCloseTo(target.y + target.height);
  expect([shown.b, shown.c]).toEqual([expect.closeTo(0), expect.closeTo(0)]);
  expect(invertMatrix({ ...frame, b: 0 })).toBeNull();
});
