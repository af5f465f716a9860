import { type ReadableFile, readWave, sampleReader } from "./wave.ts";

/** The highest and the lowest sample of each step of a sound, over all channels. */
export interface Extremes {
  readonly highest: Float32Array;
  readonly lowest: Float32Array;
}

/** Several for each point that a picture shows. */
export const MOST_STEPS = 8000;

/** Bytes that are looked at in one go. */
const AT_ONCE = 2 ** 19;

/** How a long sound looks, read from its file without decoding it. Null for one that is no such file. */
export async function traceWave(file: ReadableFile): Promise<Extremes | null> {
  const wave = await readWave(file);
  const sampleAt = wave && sampleReader(wave);
  if (!sampleAt) return null;
  const { channels, width, start, end } = wave;
  const total = Math.floor((end - start) / width);
  const steps = Math.min(total, MOST_STEPS);
  const [highest, lowest] = [new Float32Array(steps), new Float32Array(steps)];
  const size = width / channels;
  const stride = Math.max(1, Math.floor(AT_ONCE / width));
  for (let from = 0; from < total; from += stride) {
    const frames = Math.min(stride, total - from);
    const view = new DataView(
      await file.slice(start + from * width, start + (from + frames) * width).arrayBuffer(),
    );
    for (let frame = 0, step = Math.floor((from * steps) / total); frame < frames; step++) {
      const last = Math.min(frames, Math.ceil(((step + 1) * total) / steps) - from);
      let high = highest[step]!;
      let low = lowest[step]!;
      for (let at = frame * width; at < last * width; at += size) {
        const sample = sampleAt(view, at);
        if (sample > high) high = sample;
        if (sample < low) low = sample;
      }
      highest[step] = high;
      lowest[step] = low;
      frame = last;
    }
  }
  return { highest, lowest };
}
