import { type ReadableFile, readWave, type Wave } from "../../../common/audio/wave.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { decode, PIECE, type Piece, type PieceSource, SEAM } from "./pieces.ts";
import { ServedFile } from "./servedFile.ts";

/** False where a piece would begin between two samples, of the file or of the device. */
export function hasPieces({ rate }: Wave): boolean {
  return Number.isInteger(rate * SEAM) && Number.isInteger(sharedAudioCtx.sampleRate * SEAM);
}

/** Null for any other file. */
export async function readWavePieces(file: ReadableFile): Promise<PieceSource | null> {
  const wave = await readWave(file);
  if (!wave || !hasPieces(wave)) return null;
  const byteAt = (seconds: number) => wave.start + Math.floor(seconds * wave.rate) * wave.width;
  return {
    seconds: wave.seconds,
    channels: wave.channels,
    decode: (index) => decodePiece(file, wave, index),
    ...(file instanceof ServedFile && {
      fetchAhead: (from, to) => void file.fetchAhead(byteAt(from), byteAt(to)),
    }),
  };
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
