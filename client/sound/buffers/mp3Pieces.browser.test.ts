import { expect, test } from "vitest";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { readMp3 } from "./mp3Pieces.ts";

test("an MP3 is the same in pieces", async () => {
  const file = await (await fetch(new URL("melody.mp3", import.meta.url))).blob();
  const whole = await sharedAudioCtx.decodeAudioData(await file.arrayBuffer());
  const source = (await readMp3(file))!;
  const { sampleRate } = sharedAudioCtx;
  expect(source.seconds).toBeCloseTo(whole.duration, 4);
  expect(source.channels).toBe(1);
  for (const index of [0, 1, 2, 3]) {
    const { buffer, at, from, to } = await source.decode(index);
    const [samples, expected] = [buffer.getChannelData(0), whole.getChannelData(0)];
    // What leads over to the neighbours counts as well.
    for (let time = Math.max(0, from - 0.2); time < Math.min(to + 0.2, whole.duration); time += 0.0101) {
      const place = Math.round(time * sampleRate);
      expect(samples[place - Math.round(at * sampleRate)]).toBeCloseTo(expected[place]!, 4);
    }
  }
});

test("what is no MP3 is left to the browser", async () => {
  expect(await readMp3(new Blob(["fLaC and more"]))).toBeNull();
});
