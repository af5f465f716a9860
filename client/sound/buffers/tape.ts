import type { Extremes } from "../../../common/audio/traceWave.ts";
import type { ReadableFile } from "../../../common/audio/wave.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { readMp3 } from "./mp3Pieces.ts";
import { lineOf, type Outline } from "./outline.ts";
import { PIECE, type Piece, type PieceSource } from "./pieces.ts";
import { readWavePieces } from "./wavePieces.ts";

/** Seconds from which a sound is a tape: shorter ones are ready as a whole, also for hands that play with them. */
const LONG = 120;
/** Pieces that stay decoded: those that sound, and the beginnings of some cues. */
const MOST_KEPT = 16;
/** Seconds of its file that are fetched before they are played, so that nobody hears when the line is down. */
const IN_HAND = 90;
/** Bytes of a file that holds no such sound, however it is written. */
const SMALL = 100_000;

/** Null for a sound that is short, or of another kind than WAV and MP3: it is decoded as a whole. */
export async function readTape(filename: string, file: ReadableFile): Promise<PieceSource | null> {
  if (file.size < SMALL) return null;
  const source = (await readWavePieces(file)) ?? (await readMp3(file, filename));
  return source && source.seconds >= LONG ? source : null;
}

/** A long sound that is read while it plays. Only a few seconds of it have their samples in memory. */
export class Tape {
  readonly duration: number;
  /** A line until `look` is there, for which somebody goes through the whole file. */
  outline: Outline;
  readonly look: Promise<Outline>;
  /** What its samples take while it is ready to be played. */
  readonly bytes: number;
  private readonly source: PieceSource;
  /** What was asked for last stands last. */
  private readonly pieces = new Map<number, Piece>();
  private readonly coming = new Map<number, Promise<void>>();

  constructor(source: PieceSource, look: Promise<Extremes>) {
    const { sampleRate } = sharedAudioCtx;
    this.source = source;
    // The last sample may have no place between two of the device's.
    this.duration = Math.floor(source.seconds * sampleRate + 1e-6) / sampleRate;
    this.outline = lineOf(this.duration);
    this.look = look.then(
      (extremes) => {
        this.outline = { ...this.outline, ...extremes };
        return this.outline;
      },
      (error) => {
        console.warn("[audio] A tape shows as a line:", error);
        return this.outline;
      },
    );
    this.bytes = this.bytesOf(2 * PIECE);
  }

  /** What its samples take when all of them are in memory. */
  get wholeBytes(): number {
    return this.bytesOf(this.duration);
  }

  /** What is to be played from a place on. Null while it is on its way. */
  pieceAt(seconds: number, isReversed = false): Piece | null {
    const index = this.indexAt(seconds, isReversed);
    const piece = this.pieces.get(index);
    if (piece) {
      this.pieces.delete(index);
      this.pieces.set(index, piece);
    } else if (!this.coming.has(index)) this.coming.set(index, this.read(index));
    return piece ?? null;
  }

  /** Undefined when nobody has to wait to play it from there on. */
  ready(seconds: number, isReversed = false): Promise<void> | undefined {
    return this.pieceAt(seconds, isReversed) ? undefined : this.coming.get(this.indexAt(seconds, isReversed));
  }

  /** Has the file in hand for the next while. */
  fetchAhead(seconds: number, isReversed = false): void {
    if (isReversed) this.source.fetchAhead?.(seconds - IN_HAND, seconds);
    else this.source.fetchAhead?.(seconds, seconds + IN_HAND);
  }

  letGo(): void {
    this.pieces.clear();
  }

  private bytesOf(seconds: number): number {
    return seconds * sharedAudioCtx.sampleRate * this.source.channels * Float32Array.BYTES_PER_ELEMENT;
  }

  /** Between two pieces, the one that comes next in its direction. */
  private indexAt(seconds: number, isReversed: boolean): number {
    const last = Math.ceil(this.duration / PIECE) - 1;
    const index = isReversed ? Math.ceil(seconds / PIECE) - 1 : Math.floor(seconds / PIECE);
    return Math.min(last, Math.max(0, index));
  }

  /** Reads a piece. One that cannot be read stays silent, and is not asked for again. */
  private async read(index: number): Promise<void> {
    try {
      const piece = await this.source.decode(index);
      this.pieces.set(index, { ...piece, to: Math.min(piece.to, this.duration) });
      const [oldest] = this.pieces.keys();
      if (this.pieces.size > MOST_KEPT) this.pieces.delete(oldest!);
      this.coming.delete(index);
    } catch (error) {
      console.warn(
        `[audio] Seconds ${index * PIECE} to ${(index + 1) * PIECE} of a tape cannot be read:`,
        error,
      );
    }
  }
}
