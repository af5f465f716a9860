import { type ReadableFile, readWave, type Wave } from "../../../common/audio/wave.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { emptyOutline, lineOf, type Outline, trace, traceOutline } from "./outline.ts";
import { decode, PIECE } from "./pieces.ts";
import { secondsOf } from "./secondsOf.ts";
import { decodePiece, hasPieces } from "./wavePieces.ts";

/**
 * Browsers copy what they have decoded on the page's own thread, which stands still for that: a fifth of a second for
 * three minutes. So a long file without compression is decoded in pieces, between which frames come.
 */

/** Bytes of a file that is not worth a look. */
const SMALL = 100_000;
/** Bytes of a compressed file that may take too much memory. */
const LONG = 5_000_000;
/** Bytes of samples that a tablet has no room for, beside all else that a score takes. */
export const TOO_MUCH = 300_000_000;

export interface DecodeWish {
  /** Known from an earlier time. */
  readonly outline?: Outline | undefined;
  /** Whether there is room for so many bytes. Left out, there always is. */
  readonly hasRoom?: ((bytes: number) => boolean) | undefined;
}

export interface DecodedSound {
  readonly outline: Outline;
  /** What its samples take. */
  readonly bytes: number;
  /** Null when there was no room for it. */
  readonly buffer: AudioBuffer | null;
}

export async function decodeSound(file: ReadableFile, wish: DecodeWish = {}): Promise<DecodedSound> {
  const wave = file.size > SMALL ? await readWave(file) : null;
  if (wave && hasPieces(wave) && wave.seconds > 2 * PIECE) return decodePieces(file, wave, wish);
  // Not for its picture alone.
  if (wish.hasRoom && file instanceof Blob && file.size > LONG) {
    const seconds = (await secondsOf(file)) ?? 0;
    const bytes = bytesOf({ length: seconds * sharedAudioCtx.sampleRate, numberOfChannels: 2 });
    if (bytes > TOO_MUCH) return { outline: lineOf(seconds), bytes, buffer: null };
  }
  const buffer = await decode(file);
  return { outline: wish.outline ?? (await traceOutline(buffer)), bytes: bytesOf(buffer), buffer };
}

function bytesOf({ length, numberOfChannels }: Pick<AudioBuffer, "length" | "numberOfChannels">): number {
  return length * numberOfChannels * Float32Array.BYTES_PER_ELEMENT;
}

async function decodePieces(file: ReadableFile, wave: Wave, wish: DecodeWish): Promise<DecodedSound> {
  const { sampleRate } = sharedAudioCtx;
  const last = Math.ceil(wave.seconds / PIECE) - 1;
  // The last one tells how long the sound is to the sample, without which a loop would click.
  const order = [last, ...Array(last).keys()];
  const begin = (index = last) => decodePiece(file, wave, index);
  let sound: (DecodedSound & { readonly length: number }) | null = null;
  let coming = begin();
  for (const turn of order.keys()) {
    const { buffer: piece, at, from: begins } = await coming;
    // While this one is copied, the next is at work.
    if (turn < last) coming = begin(order[turn + 1]);
    const [from, place] = [Math.round((begins - at) * sampleRate), begins * sampleRate];
    const length = Math.min(PIECE * sampleRate, piece.length - from);
    sound ??= makeRoom(
      { length: place + length, numberOfChannels: piece.numberOfChannels, sampleRate },
      wish,
    );
    if (!wish.outline) trace(sound.outline, sound.length, { buffer: piece, from, length, place });
    for (let channel = 0; sound.buffer && channel < piece.numberOfChannels; channel++)
      sound.buffer.copyToChannel(piece.getChannelData(channel).subarray(from, from + length), channel, place);
  }
  return sound!;
}

function makeRoom(
  shape: AudioBufferOptions & { numberOfChannels: number },
  { outline, hasRoom }: DecodeWish,
) {
  const { length, sampleRate } = shape;
  const bytes = bytesOf(shape);
  const buffer = (hasRoom?.(bytes) ?? true) ? new AudioBuffer(shape) : null;
  return {
    outline: outline ?? emptyOutline({ length, duration: length / sampleRate }),
    bytes,
    length,
    buffer,
  };
}
