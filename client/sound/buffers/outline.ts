import { finish, type LongWork, workInBreaths } from "../../core/breathe.ts";

/** How a sound looks, in fine steps over its length. It stays when the samples have gone. */
export interface Outline {
  /** Seconds. */
  readonly duration: number;
  /** The highest and the lowest sample of each step, over all channels. */
  readonly highest: Float32Array;
  readonly lowest: Float32Array;
}

/** Several for each point that a picture shows. */
const MOST_STEPS = 8000;

/** Frames that are looked at between two breaths of the page. */
const AT_ONCE = 150_000;

const outlines = new WeakMap<AudioBuffer, Outline>();

/** How a sound looks. The page stands still for a long one that has not been traced. */
export function outlineOf(buffer: AudioBuffer): Outline {
  const known = outlines.get(buffer);
  if (known) return known;
  const outline = emptyOutline(buffer);
  finish(traceAll(buffer, outline));
  outlines.set(buffer, outline);
  return outline;
}

/** Looks at it bit by bit. */
export async function traceOutline(buffer: AudioBuffer): Promise<Outline> {
  const outline = emptyOutline(buffer);
  await workInBreaths(traceAll(buffer, outline));
  return outline;
}

function* traceAll(buffer: AudioBuffer, outline: Outline): LongWork {
  for (let from = 0; from < buffer.length; from += AT_ONCE) {
    if (from > 0) yield;
    const length = Math.min(AT_ONCE, buffer.length - from);
    trace(outline, buffer.length, { buffer, from, length, place: from });
  }
}

export function noteOutline(buffer: AudioBuffer, outline: Outline): void {
  outlines.set(buffer, outline);
}

/** A plain line, for a sound that nobody has looked at yet. */
export const lineOf = (duration: number): Outline => ({
  duration,
  highest: new Float32Array(1),
  lowest: new Float32Array(1),
});

export function emptyOutline({ length, duration }: Pick<AudioBuffer, "length" | "duration">): Outline {
  const steps = Math.min(length, MOST_STEPS);
  return {
    duration,
    highest: new Float32Array(steps).fill(Number.NEGATIVE_INFINITY),
    lowest: new Float32Array(steps).fill(Number.POSITIVE_INFINITY),
  };
}

/** Some frames of a sound. */
export interface Piece {
  /** Where they are. */
  readonly buffer: AudioBuffer;
  readonly from: number;
  readonly length: number;
  /** Where they belong in the whole sound. */
  readonly place: number;
}

/** Draws a piece of a sound of `total` frames into its outline. */
export function trace({ highest, lowest }: Outline, total: number, piece: Piece): void {
  const { buffer, from, length, place } = piece;
  const steps = highest.length;
  const samples = new Float32Array(length);
  for (let channel = 0; channel < buffer.numberOfChannels; channel++) {
    buffer.copyFromChannel(samples, channel, from);
    for (let frame = 0, step = Math.floor((place * steps) / total); frame < length; step++) {
      const end = Math.min(length, Math.ceil(((step + 1) * total) / steps) - place);
      let high = highest[step]!;
      let low = lowest[step]!;
      for (; frame < end; frame++) {
        const sample = samples[frame]!;
        if (sample > high) high = sample;
        if (sample < low) low = sample;
      }
      highest[step] = high;
      lowest[step] = low;
    }
  }
}
