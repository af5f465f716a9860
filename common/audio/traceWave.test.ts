/*
 * Writes sounds as WAV at three sample sizes and checks which steps of the trace are loud.
 */
import { expect, test } from "vitest";
import { encodeWAV } from "../../client/library/recorder/encodeWAV.ts";
import { MOST_STEPS, traceWave } from "./traceWave.ts";

test.each([16, 24, 32] as const)("a long sound of %i bits shows where it is loud", async (bits) => {
  const samples = new Float32Array(MOST_STEPS * 200);
  // With 200 samples to a step, sample 20,007 falls in step 100.
  samples[100 * 200 + 7] = 0.5;
  const other = new Float32Array(samples.length);
  // The last sample of step 7000: one further would count for step 7001.
  other[7000 * 200 + 199] = -0.25;
  const { highest, lowest } = (await traceWave(encodeWAV([samples, other], 48_000, bits)))!;
  const loud = (steps: Float32Array) => [...steps.entries()].filter(([, level]) => Math.abs(level) > 0.001);
  expect(loud(highest)).toEqual([[100, expect.closeTo(0.5, 3)]]);
  expect(loud(lowest)).toEqual([[7000, expect.closeTo(-0.25, 3)]]);
});

test("what is no such file has no look", async () => {
  expect(await traceWave(new Blob(["ID3 and more, but nothing that could be read here"]))).toBeNull();
});
