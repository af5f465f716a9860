import type { Outline } from "../buffers/outline.ts";

/** How loud a sound is along its length: the highest and the lowest sample of each bucket, over all channels. */
export interface PeakEnvelopes {
  readonly maxPeaks: Float32Array;
  readonly minPeaks: Float32Array;
}

/** By sound and number of buckets. They go with the sound. */
const cache = new WeakMap<Outline, Map<number, PeakEnvelopes>>();

/** Seconds of the slowest swing that belongs to a tone: its contour runs over the crests, not down between them. */
const SLOWEST_SWING = 1 / 40;
/** Share of the width from which a crest may be taken, lest a short sound lose its shape. */
const WIDEST_REACH = 0.01;

/** Made once for all pictures of the same width, and as high as they are, however soft the sound. */
export function getPeaks(outline: Outline, buckets: number): PeakEnvelopes {
  const known = cache.get(outline) ?? new Map<number, PeakEnvelopes>();
  cache.set(outline, known);
  const peaks = known.get(buckets) ?? drawnPeaks(outline, buckets);
  known.set(buckets, peaks);
  return peaks;
}

function drawnPeaks(outline: Outline, buckets: number): PeakEnvelopes {
  const { maxPeaks, minPeaks } = extractPeaks(outline, buckets);
  const swing = (SLOWEST_SWING * buckets) / outline.duration;
  // A bucket that holds a whole swing has its crest already.
  const reach = Math.ceil(Math.min((swing - 1) / 2, buckets * WIDEST_REACH));
  if (reach <= 0) return { maxPeaks, minPeaks };
  return {
    maxPeaks: span(maxPeaks, reach, (peaks) => Math.max(...peaks)),
    minPeaks: span(minPeaks, reach, (peaks) => Math.min(...peaks)),
  };
}

/** From crest to crest, and round: the mean of crests is never below what lies in their middle. */
function span(peaks: Float32Array, reach: number, crest: (peaks: Float32Array) => number): Float32Array {
  const around = (values: Float32Array, index: number) =>
    values.subarray(Math.max(0, index - reach), index + reach + 1);
  const crests = peaks.map((_, index) => crest(around(peaks, index)));
  return crests.map((_, index) => {
    const near = around(crests, index);
    return near.reduce((sum, value) => sum + value, 0) / near.length;
  });
}

/** Soft sounds are made louder to a peak of 1, unless true levels are asked for. */
export function extractPeaks(
  { highest, lowest }: Outline,
  buckets: number,
  { normalize = true }: { readonly normalize?: boolean } = {},
): PeakEnvelopes {
  const maxPeaks = new Float32Array(buckets);
  const minPeaks = new Float32Array(buckets);
  for (let bucket = 0; bucket < buckets; bucket++) {
    const start = Math.floor((bucket * highest.length) / buckets);
    const end = Math.max(start + 1, Math.floor(((bucket + 1) * highest.length) / buckets));
    maxPeaks[bucket] = Math.max(...highest.subarray(start, end));
    minPeaks[bucket] = Math.min(...lowest.subarray(start, end));
  }
  if (normalize) raise(maxPeaks, minPeaks);
  return { maxPeaks, minPeaks };
}

function raise(...envelopes: readonly Float32Array[]): void {
  let highest = 0;
  for (const envelope of envelopes)
    for (const value of envelope) highest = Math.max(highest, Math.abs(value));
  if (highest === 0 || highest >= 1) return;
  for (const envelope of envelopes)
    for (let index = 0; index < envelope.length; index++) envelope[index]! /= highest;
}
