/*
 * Runs a table of drawing sizes and wishes through chooseScoreShape and compares axis, direction
 * and length. Each row names only what differs from a drawing that says nothing.
 */
import { expect, test } from "vitest";
import { chooseScoreShape, type DrawnSize, type ScrollDirection } from "./scoreShape.ts";

const plain: DrawnSize = { width: null, height: null, viewBox: null, drawnWidth: 0, scrollDir: null };
const landscape = { width: "1200", height: "800" };
/**
 * The units count for nothing: "300mm" gives 300, which goes before the 1134 of the view box. With
 * "100%" as its width, the length falls through to 1134.
 */
const inMillimetres = { width: "300mm", height: "100mm", viewBox: { width: 1134, height: 378 } };

// A wish for "btu" makes even a landscape drawing vertical, so its length is the height, 800.
// Without any size, "auto" stays horizontal, because portrait needs a width above 0.
test.each<[string, Partial<DrawnSize>, ScrollDirection, string, number]>([
  ["landscape", landscape, "auto", "horizontal", 1200],
  ["portrait", { width: "800", height: "1200" }, "auto", "vertical", 1200],
  ["a length with a unit goes before the view box", inMillimetres, "auto", "horizontal", 300],
  ["a share of the window is no length", { ...inMillimetres, width: "100%" }, "auto", "horizontal", 1134],
  ["the drawing's own wish", { ...landscape, scrollDir: "rtl" }, "auto", "horizontal reversed", 1200],
  ["the project's wish wins", { ...landscape, scrollDir: "rtl" }, "ltr", "horizontal", 1200],
  ["upwards", landscape, "btu", "vertical reversed", 800],
  ["nothing but shapes", { drawnWidth: 500 }, "auto", "horizontal", 500],
  ["nothing at all", {}, "auto", "horizontal", 40_960],
  ["nothing at all, downwards", {}, "ttb", "vertical", 30_000],
])("%s", (_, size, wish, shape, length) => {
  const { scrollMode, reversed, scoreWidth } = chooseScoreShape({ ...plain, ...size }, wish);
  expect([scrollMode + (reversed ? " reversed" : ""), scoreWidth]).toEqual([shape, length]);
});
