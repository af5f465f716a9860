import type { Piece } from "../buffers/pieces.ts";
import { getReversedBuffer } from "../buffers/reversedBuffer.ts";
import { connectAllChannels } from "./allChannels.ts";
import { RATE_GLIDE, rateAt, type Travel } from "./travel.ts";

/** Seconds in which one piece gives way to the next. Both sound the same there, to a part of a sample. */
const JOIN = 0.01;
/** Seconds of the file that a piece has for that beyond its end. */
const LAP = 0.15;

export interface Stretch {
  readonly piece: Piece;
  readonly isReversed: boolean;
  /** Where it begins, and where it ends or gives way to the next, in seconds of the sound. */
  readonly place: number;
  readonly end: number;
  readonly isLast: boolean;
  /** It comes out of the one before it, or begins in the middle of the sound. */
  readonly isJoined: boolean;
  /** On the audio clock. */
  readonly startsAt: number;
  /** Seconds by which it is played shorter, to keep pace with the room. */
  readonly gained: number;
}

/** A piece of a sound that is heard, or will be soon. */
export class SoundingPiece {
  readonly stretch: Stretch;
  /** How it goes through the sound. */
  travel: Travel;
  private readonly source: AudioBufferSourceNode;
  private readonly level: GainNode;
  /** Null as long as nothing is planned. */
  private givesWayAt: number | null = null;

  constructor(stretch: Stretch, travel: Travel, output: AudioNode, ended: (piece: SoundingPiece) => void) {
    const { piece, isReversed, place, end, isLast, isJoined, startsAt } = stretch;
    const { context } = output;
    this.stretch = stretch;
    this.travel = travel;
    this.level = new GainNode(context, { gain: isJoined ? 0 : 1 });
    this.source = new AudioBufferSourceNode(context, {
      buffer: isReversed ? getReversedBuffer(piece.buffer) : piece.buffer,
      playbackRate: rateAt(travel, startsAt),
    });
    this.glide(startsAt);
    connectAllChannels(this.source, this.level);
    this.level.connect(output);
    if (isJoined) {
      this.level.gain.setValueAtTime(0, startsAt);
      this.level.gain.linearRampToValueAtTime(1, startsAt + JOIN);
    }
    this.source.onended = () => {
      this.level.disconnect();
      ended(this);
    };
    const offset = isReversed ? piece.at + piece.buffer.duration - place : place - piece.at;
    this.source.start(startsAt, offset, Math.abs(end - place) + (isLast ? 0 : LAP));
  }

  /** Glides to another rate. */
  follow(travel: Travel, now: number): void {
    this.travel = travel;
    this.source.playbackRate.cancelScheduledValues(now);
    this.glide(travel.since);
  }

  /** The next piece takes over then. */
  giveWay(at: number): void {
    const { gain } = this.level;
    if (this.givesWayAt !== null) gain.cancelScheduledValues(this.givesWayAt);
    gain.setValueAtTime(1, at);
    gain.linearRampToValueAtTime(0, at + JOIN);
    this.givesWayAt = at;
  }

  stop(time: number): void {
    this.source.stop(time);
  }

  /** It has not begun, and nobody hears of it any more. */
  takeBack(): void {
    this.source.onended = null;
    this.source.stop();
    this.level.disconnect();
  }

  private glide(time: number): void {
    const { since, rate, from } = this.travel;
    if (rate === from || time >= since + RATE_GLIDE) return;
    this.source.playbackRate.setValueAtTime(rateAt(this.travel, time), time);
    this.source.playbackRate.linearRampToValueAtTime(rate, since + RATE_GLIDE);
  }
}
