import { faultOf } from "../../files/mediaFaults.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { emptyOutline, type Outline, trace, traceOutline } from "./outline.ts";
import { SoundFault } from "./soundFault.ts";

/**
 * Browsers copy what they have decoded on the page's own thread, which stands still for that: a fifth of a second for
 * three minutes. So a long file without compression is decoded in pieces, between which frames come.
 */

/** Seconds. */
const PIECE = 4;
/** Seconds at both ends of a piece that only lead over to its neighbours, where a file's rate is not the device's. */
const SEAM = 0.2;
/** Bytes of a file that is not worth a look. */
const SMALL = 100_000;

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

export async function decodeSound(file: Blob, wish: DecodeWish = {}): Promise<DecodedSound> {
  const wave = file.size > SMALL ? await readWave(file) : null;
  if (wave && wave.seconds > 2 * PIECE) return decodePieces(file, wave, wish);
  const buffer = await decode(file);
  return { outline: wish.outline ?? (await traceOutline(buffer)), bytes: bytesOf(buffer), buffer };
}

function bytesOf({ length, numberOfChannels }: Pick<AudioBuffer, "length" | "numberOfChannels">): number {
  return length * numberOfChannels * Float32Array.BYTES_PER_ELEMENT;
}

interface Wave {
  /** What the file says of its samples. */
  readonly format: Uint8Array<ArrayBuffer>;
  readonly rate: number;
  /** Bytes of one sample of all channels. */
  readonly width: number;
  /** Where the samples begin and end, in bytes. */
  readonly start: number;
  readonly end: number;
  readonly seconds: number;
}

/** Kinds of samples that stand each for itself: whole numbers, fractions, and either with more channels. */
const PLAIN = [1, 3, 0xfffe];

/** Null for any other file, and for one whose pieces would not fit together to the sample. */
async function readWave(file: Blob): Promise<Wave | null> {
  const read = async (from: number, size: number) =>
    new Uint8Array(await file.slice(from, from + size).arrayBuffer());
  const isNamed = (bytes: Uint8Array, name: string) => String.fromCharCode(...bytes.subarray(0, 4)) === name;
  const head = await read(0, 12);
  if (!isNamed(head, "RIFF") || !isNamed(head.subarray(8), "WAVE")) return null;
  let format: Uint8Array<ArrayBuffer> | null = null;
  for (let at = 12; at + 8 <= file.size; ) {
    const part = await read(at, 8);
    const [start, size] = [at + 8, new DataView(part.buffer).getUint32(4, true)];
    if (isNamed(part, "fmt ")) format = await read(start, size);
    if (isNamed(part, "data")) return format && describe(format, start, Math.min(start + size, file.size));
    at = start + size + (size % 2);
  }
  return null;
}

function describe(format: Uint8Array<ArrayBuffer>, start: number, end: number): Wave | null {
  if (format.length < 16) return null;
  const view = new DataView(format.buffer);
  const [rate, width] = [view.getUint32(4, true), view.getUint16(12, true)];
  const isWhole = Number.isInteger(rate * SEAM) && Number.isInteger(sharedAudioCtx.sampleRate * SEAM);
  if (!PLAIN.includes(view.getUint16(0, true)) || !isWhole || !rate || !width) return null;
  return { format, rate, width, start, end, seconds: (end - start) / (rate * width) };
}

async function decodePieces(file: Blob, wave: Wave, wish: DecodeWish): Promise<DecodedSound> {
  const { sampleRate } = sharedAudioCtx;
  const last = Math.ceil(wave.seconds / PIECE) - 1;
  // The last one tells how long the sound is to the sample, without which a loop would click.
  const order = [last, ...Array(last).keys()];
  const leadOf = (index: number) => (index > 0 ? SEAM : 0);
  const begin = (index = last) =>
    decode(cut(file, wave, index * PIECE - leadOf(index), (index + 1) * PIECE + SEAM));
  let sound: (DecodedSound & { readonly length: number }) | null = null;
  let coming = begin();
  for (const [turn, index] of order.entries()) {
    const piece = await coming;
    // While this one is copied, the next is at work.
    if (turn < last) coming = begin(order[turn + 1]);
    const [from, place] = [Math.round(leadOf(index) * sampleRate), index * PIECE * sampleRate];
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

/** A file of its own, from one second to another. */
function cut(file: Blob, { format, rate, width, start, end }: Wave, from: number, to: number): Blob {
  const samples = file.slice(
    start + Math.round(from * rate) * width,
    Math.min(end, start + Math.round(to * rate) * width),
  );
  const sizeOf = (size: number) => new Uint32Array([size]);
  return new Blob([
    "RIFF",
    sizeOf(20 + format.length + samples.size),
    "WAVEfmt ",
    sizeOf(format.length),
    format,
    "data",
    sizeOf(samples.size),
    samples,
  ]);
}

async function decode(file: Blob): Promise<AudioBuffer> {
  try {
    return await sharedAudioCtx.decodeAudioData(await file.arrayBuffer());
  } catch (error) {
    throw new SoundFault(await faultOf(file), String(error));
  }
}
