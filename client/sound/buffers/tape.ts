import type { Extremes } from "../../../common/audio/traceWave.ts";
import { type ReadableFile, readWave, type Wave } from "../../../common/audio/wave.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { lineOf, type Outline } from "./outline.ts";
import { ServedFile } from "./servedFile.ts";
import { decodePiece, hasPieces, PIECE, type Piece } from "./wavePieces.ts";

/** Seconds from which a sound is a tape: shorter ones are ready as a whole, also for hands that play with them. */
const LONG = 120;
/** Pieces that stay decoded: those that sound, and the beginnings of some cues. */
const MOST_KEPT = 16;
/** Seconds of its file that are fetched before they are played, so that nobody hears when the line is down. */
const IN_HAND = 90;

/** Null for a sound that is short, or compressed: it is decoded as a whole. */
export async function readTape(file: ReadableFile): Promise<Wave | null> {
  const wave = await readWave(file);
  return wave && wave.seconds >= LONG && hasPieces(wave) ? wave : null;
}

/** A long sound that is read while it plays. Only a few seconds of it have their samples in memory. */
export class Tape {
  readonly duration: number;
  /** A line until `look` is there, for which somebody goes through the whole file. */
  outline: Outline;
  readonly look: Promise<Outline>;
  /** What its samples take while it is ready to be played. */
  readonly bytes: number;
  private readonly file: ReadableFile;
  private readonly wave: Wave;
  /** What was asked for last stands last. */
  private readonly pieces = new Map<number, Piece>();
  private readonly coming = new Map<number, Promise<void>>();

  constructor(file: ReadableFile, wave: Wave, look: Promise<Extremes | null>) {
    const { sampleRate } = sharedAudioCtx;
    this.file = file;
    this.wave = wave;
    // The last sample may have no place between two of the device's.
    this.duration = Math.floor(wave.seconds * sampleRate + 1e-6) / sampleRate;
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
    if (!(this.file instanceof ServedFile)) return;
    const { start, rate, width } = this.wave;
    const byteAt = (time: number) => start + Math.floor(time * rate) * width;
    const [from, to] = isReversed ? [seconds - IN_HAND, seconds] : [seconds, seconds + IN_HAND];
    void this.file.fetchAhead(byteAt(from), byteAt(to));
  }

  letGo(): void {
    this.pieces.clear();
  }

  private bytesOf(seconds: number): number {
    return seconds * sharedAudioCtx.sampleRate * this.wave.channels * Float32Array.BYTES_PER_ELEMENT;
  }

  /** Between two pieces, the one that comes next in its direction. */
  private indexAt(seconds: number, isReversed: boolean): number {
    const last = Math.ceil(this.duration / PIECE) - 1;
    const index = isReversed ? Math.ceil(seconds / PIECE) - 1 : Math.floor(seconds / PIECE);
    return Math.min(last, Math.max(0, index));
  }

  /** One that cannot be read stays silent, and is not asked for again. */
  private async read(index: number): Promise<void> {
    try {
      const piece = await decodePiece(this.file, this.wave, index);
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
