/*
 * Checks the spatial functions against numbers worked out by hand. An offset in the drawing is
 * mapped to a place, and that place becomes renderer arguments or text; trajectories are sampled
 * at single moments, or baked into path data.
 */
import { expect, test } from "vitest";
import { velmoraSpatial } from "./spatialMap.ts";

const { mapToSpatial, buildOSCArgs, formatSpatialOverlay, lerpAzimuth, generatorToSVGPath } = velmoraSpatial;
/**
 * Adding 0 turns -0 into 0, which toEqual would tell apart.
 */
const round = (values: readonly number[]) => values.map((value) => Math.round(value * 1e4) / 1e4 + 0);

test.each<
  [mode: string, dx: number, dy: number, radius: number, elevation: number, format: string, args: number[]]
>([
  ["plan", 120, -160, 400, 0.75, "aed", [36.8699, 45, 0.5]],
  ["plan", 120, -160, 400, 0.75, "xyz", [0.2121, 0.2828, 0.3536]],
  ["plan", 120, -160, 400, 0.75, "aedg", [36.8699, 45, 0.5, 0.75]],
  ["plan", 120, -160, 400, 0.75, "raw", [0.1024, 0.75, 0.5]],
  ["plan", 900, 0, 400, 0.5, "XYZ", [90, 0, 1]],
  ["dome", 0, -210, 420, 0, "raw", [0, 0.5, 1]],
  ["dome", 0, 0, 420, 0, "aed", [180, 90, 1]],
  ["dome", -900, 0, 420, 0, "ae", [270, 0]],
])("%s: %d, %d in a field of %d is %s", (mode, dx, dy, radius, elevation, format, args) => {
  expect(round(buildOSCArgs(mapToSpatial(mode, dx, dy, radius, elevation), format))).toEqual(args);
});

test("performers read it in short", () => {
  const place = mapToSpatial("plan", 120, -160, 400, 0.75);
  const formats = ["aed", "xyz", "ad", "spacemap"];
  expect(formats.map((format) => formatSpatialOverlay(place, format))).toEqual([
    "az:36.9° el:45.0° d:0.50",
    "x:0.21 y:0.28 z:0.35",
    "az:36.9° d:0.50",
    "az:36.9° el:45.0°",
  ]);
});

// A turn of exactly 180 is not changed, so both ways between 0 and 180 pass through 90.
test.each([
  [350, 10, 0],
  [10, 350, 0],
  [0, 180, 90],
  [180, 0, 90],
])("half the way from %i° to %i° is %i°", (from, to, half) => {
  expect(lerpAzimuth(from, to, 0.5)).toBe(half);
});

test("each way leads where it says", () => {
  const at = (trajectory: (t: number) => object, t: number) => round(Object.values(trajectory(t)));
  expect(at(velmoraSpatial.pendulum(), 0.5)).toEqual([0, 0, 0.6]);
  expect(at(velmoraSpatial.lissajous(), 0)).toEqual([90, 0, 0.495]);
  expect(at(velmoraSpatial.zenithDive(30), 0.5)).toEqual([30, 0, 1]);
  expect(at(velmoraSpatial.hemisphereSweep(), 0.5)).toEqual([180, 90, 1]);
  // One step of the walk's 200, so this is its first drawn point, fixed by the default seed.
  const [azi, elev, dist] = at(velmoraSpatial.randomWalk(), 1 / 200);
  expect([azi, elev, dist].map((value) => value?.toFixed(2))).toEqual(["357.52", "-2.06", "0.51"]);
  expect(at(velmoraSpatial.randomWalk(), 1)).toHaveLength(3);
});

test("a way can be drawn, and an object travels on it", () => {
  const field = { cx: 100, cy: 100, radius: 100 };
  // Four steps of a quarter turn, clockwise from the top; 360 % 360 closes the ring at its first
  // point.
  expect(generatorToSVGPath(velmoraSpatial.circularOrbit(0.5), field, "plan", 4)).toBe(
    "M 100.00 50.00 L 150.00 100.00 L 100.00 150.00 L 50.00 100.00 L 100.00 50.00",
  );
});
