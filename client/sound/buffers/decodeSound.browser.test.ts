import { expect, test } from "vitest";
import { encodeWAV } from "../../library/recorder/encodeWAV.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { decodeSound } from "./decodeSound.ts";

test.each([
  [44_100, 16],
  [48_000, 24],
  [22_050, 32],
  [11_025, 16],
] as const)("a long file of %i samples a second and %i bits is the same in pieces", async (rate, bits) => {
  const wave = (step: number) =>
    Float32Array.from(
      { length: rate * 9.3 },
      (_, index) => Math.sin(index * step) * Math.sin(index / 50_000),
    );
  const file = encodeWAV([wave(0.11), wave(0.037)], rate, bits);
  const whole = await sharedAudioCtx.decodeAudioData(await file.arrayBuffer());
  const pieces = (await decodeSound(file)).buffer!;
  expect(pieces.numberOfChannels).toBe(2);
  // Browsers round where a sound ends between two samples.
  expect(Math.abs(pieces.length - whole.length)).toBeLessThanOrEqual(1);
  for (const channel of [0, 1]) {
    const [one, other] = [whole.getChannelData(channel), pieces.getChannelData(channel)];
    const furthest = one.reduce(
      (most, sample, index) => Math.max(most, Math.abs(sample - (other[index] ?? 0))),
      0,
    );
    expect(furthest).toBeLessThan(1e-4);
  }
});
