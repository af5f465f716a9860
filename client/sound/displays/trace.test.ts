/*
 * Checks the points of still and live traces as exact strings or heights, in a box whose middle is
 * 50 and whose highest peak reaches 40 from it.
 */
import { expect, test } from "vitest";
import { staticWavePoints, tracePoints } from "./trace.ts";

/** Of three cycles, each has four points. */
const BOX = { x: 100, y: 0, width: 12, height: 100 };

const heights = (points: string) => points.split(" ").map((point) => Number(point.split(",")[1]));

// Points fall at 0, 0.25, 0.5 and 0.75 of a cycle, so a saw of -1, -0.5, 0, 0.5 gives 90, 70, 50,
// 30. Unknown names become a sine, even "constructor", which a plain object would have found.
test.each([
  ["sine", [50, 10, 50, 90]],
  ["Square", [10, 10, 90, 90]],
  ["saw", [90, 70, 50, 30]],
  ["triangle", [10, 50, 90, 50]],
  ["pink", [50, 10, 50, 90]],
  ["constructor", [50, 10, 50, 90]],
])("the still picture of %s", (wave, cycle) => {
  expect(heights(staticWavePoints(wave, BOX))).toEqual([...cycle, ...cycle, ...cycle]);
});

// The peak is never taken below 0.008: 0.004 / 0.008 * 40 = 20 above the middle, hence 30.
test.each([
  ["silence is flat", [0, 0], "100.0,50.0 106.0,50.0"],
  ["a soft sound is as high as a loud one", [0, 0.1, 0, -0.1], "100.0,50.0 103.0,10.0 106.0,50.0 109.0,90.0"],
  ["the faintest noise stays small", [0, 0.004], "100.0,50.0 106.0,30.0"],
])("%s", (_, samples, points) => {
  expect(tracePoints(Float32Array.from(samples), BOX)).toBe(points);
});

// A width of 0.4 rounds to no points, so the division by that count never reaches the text.
test("nothing is drawn where there is no width", () => {
  const box = { ...BOX, width: 0.4 };
  expect([staticWavePoints("sine", box), tracePoints(new Float32Array(8), box)]).toEqual(["", ""]);
});
