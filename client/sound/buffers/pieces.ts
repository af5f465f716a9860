import type { ReadableFile } from "../../../common/audio/wave.ts";
import { faultOf } from "../../files/mediaFaults.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { SoundFault } from "./soundFault.ts";

/** Long sounds are decoded in pieces that fit together to the sample. */

/** Seconds of a piece. */
export const PIECE = 4;
/** Seconds at both ends of a piece that only lead over to its neighbours, where a file's rate is not the device's. */
export const SEAM = 0.2;

/** A part of a sound that has its samples at hand. Times are seconds of the whole sound. */
export interface Piece {
  readonly buffer: AudioBuffer;
  /** Where its buffer begins. */
  readonly at: number;
  /** The part that it is there for. Its buffer may hold a little more on both sides. */
  readonly from: number;
  readonly to: number;
}

/** A sound file of which each piece can be decoded by itself. */
export interface PieceSource {
  readonly seconds: number;
  readonly channels: number;
  decode(index: number): Promise<Piece>;
  /** Has the file in hand from one second to another, where it lies on the server. */
  fetchAhead?(from: number, to: number): void;
}

export async function decode(file: ReadableFile): Promise<AudioBuffer> {
  try {
    return await sharedAudioCtx.decodeAudioData(await file.slice(0, file.size).arrayBuffer());
  } catch (error) {
    throw new SoundFault(await faultOf(file), String(error));
  }
}
