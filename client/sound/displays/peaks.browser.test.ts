/*
 * Builds real AudioBuffers from short lists of samples, has them outlined, and checks the
 * envelopes made from them: first the bare buckets of extractPeaks, with and without raising, then
 * the smoothing that getPeaks adds. It needs a browser for AudioBuffer. The samples are binary
 * fractions, which a Float32Array holds exactly, so results are compared without tolerance.
 */
import { expect, test } from "vitest";
import { type Outline, outlineOf } from "../buffers/outline.ts";
import { extractPeaks, getPeaks } from "./peaks.ts";

function soundOf(...channels: number[][]): Outline {
  // The first channel sets the length for all: a longer one after it would be cut, a shorter one
  // would end in silence.
  const options = { numberOfChannels: channels.length, length: channels[0]!.length, sampleRate: 8000 };
  const buffer = new AudioBuffer(options);
  for (const [index, samples] of channels.entries()) buffer.copyToChannel(Float32Array.from(samples), index);
  return outlineOf(buffer);
}

test.each<[string, number[][], number, { max: number[]; min: number[] }]>([
  ["soft sounds fill the height", [[0.25, -0.125, 0, -0.25]], 2, { max: [1, 0], min: [-0.5, -1] }],
  ["loud ones stay", [[2, -1, 0.5, 0]], 2, { max: [2, 0.5], min: [-1, 0] }],
  ["silence is silent", [[0, 0]], 1, { max: [0], min: [0] }],
  [
    "all channels count",
    [
      [0.5, 0.5],
      [1, -0.5],
    ],
    2,
    { max: [1, 0.5], min: [0.5, -0.5] },
  ],
  ["a sound shorter than its picture fills it", [[1, -1]], 4, { max: [1, 1, -1, -1], min: [1, 1, -1, -1] }],
  ["and so does one that cannot be parted evenly", [[1, 0.5, -1]], 2, { max: [1, 0.5], min: [1, -1] }],
  ["a picture without width is empty", [[1]], 0, { max: [], min: [] }],
])("%s", (_, channels, buckets, { max, min }) => {
  // Three samples in two buckets part at floor(1.5) = 1: the first holds [1], the second [0.5,
  // -1].
  const { maxPeaks, minPeaks } = extractPeaks(soundOf(...channels), buckets);
  expect([[...maxPeaks], [...minPeaks]]).toEqual([max, min]);
});

test("true levels can be asked for", () => {
  expect([...extractPeaks(soundOf([0.25, 0]), 1, { normalize: false }).maxPeaks]).toEqual([0.25]);
});

test("a hit of a few milliseconds keeps its shape", () => {
  // At 8000 Hz this is 25 ms of swing, then 25 ms of silence. With 200 buckets of two frames, the
  // silence begins at bucket 100, and the reach is 200 * 0.01 = 2. Crests and their mean together
  // look 4 buckets away, so 95 and 105 must stay untouched by the edge.
  const hit = Array.from({ length: 400 }, (_, frame) => (frame < 200 ? (-1) ** frame : 0));
  const { maxPeaks } = getPeaks(soundOf(hit), 200);
  expect([maxPeaks[50], maxPeaks[95], maxPeaks[105]]).toEqual([1, 1, 0]);
});
