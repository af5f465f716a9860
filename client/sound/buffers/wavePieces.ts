import type { ReadableFile, Wave } from "../../../common/audio/wave.ts";
import { faultOf } from "../../files/mediaFaults.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { SoundFault } from "./soundFault.ts";

/** A file without compression can be decoded in pieces that fit together to the sample. */

/** Seconds of a piece. */
export const PIECE = 4;
/** Seconds at both ends of a piece that only lead over to its neighbours, where a file's rate is not the device's. */
const SEAM = 0.2;

/** A part of a sound that has its samples at hand. Times are seconds of the whole sound. */
export interface Piece {
  readonly buffer: AudioBuffer;
  /** Where its buffer begins. */
  readonly at: number;
  /** The part that it is there for. Its buffer may hold a little more on both sides. */
  readonly from: number;
  readonly to: number;
}

/** False where a piece would begin between two samples, of the file or of the device. */
export function hasPieces({ rate }: Wave): boolean {
  return Number.isInteger(rate * SEAM) && Number.isInteger(sharedAudioCtx.sampleRate * SEAM);
}

export async function decodePiece(file: ReadableFile, wave: Wave, index: number): Promise<Piece> {
  const [from, to] = [index * PIECE, (index + 1) * PIECE];
  const at = index > 0 ? from - SEAM : 0;
  return { buffer: await decode(await cut(file, wave, at, to + SEAM)), at, from, to };
}

/** A file of its own, from one second to another. */
async function cut(
  file: ReadableFile,
  { format, rate, width, start, end }: Wave,
  from: number,
  to: number,
): Promise<Blob> {
  const byteAt = (seconds: number) => Math.min(end, start + Math.round(seconds * rate) * width);
  const samples = await file.slice(byteAt(from), byteAt(to)).arrayBuffer();
  const sizeOf = (size: number) => new Uint32Array([size]);
  return new Blob([
    "RIFF",
    sizeOf(20 + format.length + samples.byteLength),
    "WAVEfmt ",
    sizeOf(format.length),
    format,
    "data",
    sizeOf(samples.byteLength),
    samples,
  ]);
}

export async function decode(file: ReadableFile): Promise<AudioBuffer> {
  try {
    return await sharedAudioCtx.decodeAudioData(await file.slice(0, file.size).arrayBuffer());
  } catch (error) {
    throw new SoundFault(await faultOf(file), String(error));
  }
}
