import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { getReversedBuffer } from "../buffers/reversedBuffer.ts";
import { pieceAt, type Sound } from "../buffers/sounds.ts";
import { Tape } from "../buffers/tape.ts";
import type { Piece } from "../buffers/wavePieces.ts";
import { connectAllChannels } from "./allChannels.ts";
import type { Pace } from "./pace.ts";
import { placeIn, type Segment } from "./segment.ts";
import { coveredAt, RATE_GLIDE, rateAt, steady, type Travel, timeOf } from "./travel.ts";

/** Seconds before its start that a piece is handed to the audio engine: a page may be busy for that long. */
const AHEAD = 8;
const LOOK_MS = 500;
/** A piece that has not come in time is looked for so often. */
const MISSING_MS = 50;
/** Seconds by which a piece may come late and still be heard from its first sample. */
const LATEST = 0.02;
/** Seconds in which one piece gives way to the next. Both sound the same there, to a part of a sample. */
const JOIN = 0.01;
/** Seconds of the file that a piece has for that beyond its end. */
const LAP = 0.15;

export interface PieceLineOrder {
  readonly sound: Sound;
  readonly segment: Segment;
  /** Negative to play backwards. */
  readonly speed: number;
  /** Seconds of the segment that are left out at its beginning. */
  readonly covered: number;
  /** Seconds of the audio clock. */
  readonly startsAt: number;
  readonly pace?: Pace | undefined;
  readonly output: AudioNode;
  /** It will end at another time than it would have. */
  moved(endedAt: number): void;
  /** All has sounded, or a stop has come. */
  ended(): void;
}

interface SoundingPiece {
  readonly source: AudioBufferSourceNode;
  readonly level: GainNode;
  readonly startsAt: number;
  travel: Travel;
  /** Where it begins and gives way to the next, in seconds of the sound. The last one does not. */
  readonly place: number;
  readonly edge: number | null;
  /** Seconds by which it is played shorter, to keep pace with the room. */
  readonly gained: number;
  /** Null as long as nothing is planned. */
  givesWayAt: number | null;
}

/**
 * What is heard of a part of a sound: its pieces one after the other, each started for its exact moment. A short sound
 * has only one.
 */
export class PieceLine {
  /** On the audio clock. */
  startsAt: number;
  private readonly order: PieceLineOrder;
  private readonly segment: Segment;
  private readonly isTape: boolean;
  private rate: number;
  /** Of what is lined up next. */
  private travel: Travel;
  private pieces: SoundingPiece[] = [];
  /** Where the piece begins that is lined up next; null when all are. */
  private next: number | null;
  private hasBegun = false;
  private until = Number.POSITIVE_INFINITY;
  private timer: Timer | undefined;

  constructor(order: PieceLineOrder) {
    const { sound, segment, speed, covered, startsAt } = order;
    this.order = order;
    this.isTape = sound instanceof Tape;
    this.startsAt = startsAt;
    this.rate = Math.abs(speed);
    this.segment = { start: this.toSample(segment.start), end: this.toSample(segment.end) };
    this.travel = steady(this.toSample(startsAt), this.toSample(covered), this.rate);
    this.next = this.placeAt(this.travel.covered);
    this.lineUp();
  }

  /** On the audio clock. */
  get endsAt(): number {
    return timeOf(this.travel, this.length);
  }

  /** Seconds of the segment behind it, in its direction. */
  coveredAt(time: number): number {
    const piece = this.pieces.findLast(({ startsAt }) => startsAt <= time) ?? this.pieces[0];
    return Math.min(this.length, coveredAt(piece?.travel ?? this.travel, time));
  }

  /** Glides to another rate, in the direction it has. */
  setRate(rate: number, now: number): void {
    if (rate === this.rate) return;
    this.rate = rate;
    const since = Math.max(now, this.startsAt);
    const covered = this.coveredAt(since);
    this.recall(now);
    const last = this.pieces.at(-1);
    this.retime({ since, covered, rate, from: rateAt(last?.travel ?? this.travel, since) });
    if (last) {
      last.source.playbackRate.cancelScheduledValues(now);
      this.glide(last.source, since);
      last.travel = this.travel;
      if (last.edge !== null) this.giveWay(last, this.timeAt(last.edge));
    }
    this.lineUp();
  }

  stopAt(time: number): void {
    this.until = time;
    this.recall(time);
    for (const { source } of this.pieces) source.stop(time);
    this.lineUp();
  }

  private get now(): number {
    return this.order.output.context.currentTime;
  }

  private get length(): number {
    return this.segment.end - this.segment.start;
  }

  private get isReversed(): boolean {
    return this.order.speed < 0;
  }

  /** Pieces fit together where each begins with a sample. */
  private toSample(seconds: number): number {
    const { sampleRate } = this.order.output.context;
    return this.isTape ? Math.round(seconds * sampleRate) / sampleRate : seconds;
  }

  private placeAt(covered: number): number {
    return placeIn(this.segment, this.order.speed, covered);
  }

  private coveredTo(place: number): number {
    return this.isReversed ? this.segment.end - place : place - this.segment.start;
  }

  /** When a place of the sound is heard. */
  private timeAt(place: number): number {
    return timeOf(this.travel, this.coveredTo(place));
  }

  private lineUp(): void {
    callOff(this.timer);
    this.order.pace?.look();
    let wait = LOOK_MS;
    while (this.next !== null) {
      const due = this.timeAt(this.next);
      if (due > this.now + AHEAD) break;
      if (this.isTape && due < this.now - LATEST) {
        // What comes late joins in where it would be by now.
        const covered = coveredAt(this.travel, this.now);
        this.next = covered < this.length ? this.placeAt(covered) : null;
      } else if (due >= this.until) this.next = null;
      else {
        const piece = pieceAt(this.order.sound, this.next, this.isReversed);
        if (piece) this.add(piece, this.next);
        else wait = MISSING_MS;
        if (!piece) break;
      }
    }
    if (this.next !== null) this.timer = runAfter(wait, () => this.lineUp());
    else if (this.pieces.length === 0) queueMicrotask(() => this.order.ended());
  }

  private add(piece: Piece, place: number): void {
    const { sound, output } = this.order;
    const { context } = output;
    const { buffer, at, from, to } = piece;
    const [turn, end] = this.isReversed ? [from, this.segment.start] : [to, this.segment.end];
    const isLast = this.isReversed ? turn <= end : turn >= end;
    const edge = isLast ? null : turn;
    const way = Math.abs((edge ?? end) - place);
    const startsAt = this.toSample(this.timeAt(place));
    const gained = this.hasBegun ? this.keepPace(startsAt, place, way) : 0;

    const isJoined = this.isTape && place !== this.placeAt(0);
    const level = new GainNode(context, { gain: isJoined ? 0 : 1 });
    const source = new AudioBufferSourceNode(context, {
      buffer: this.isReversed ? getReversedBuffer(buffer) : buffer,
      playbackRate: rateAt(this.travel, startsAt),
    });
    this.glide(source, startsAt);
    connectAllChannels(source, level);
    level.connect(output);
    const offset = this.isReversed ? at + buffer.duration - place : place - at;
    source.start(startsAt, offset, way + (isLast ? 0 : LAP));
    if (this.until < Number.POSITIVE_INFINITY) source.stop(this.until);
    if (this.isTape) this.noteSlip(this.now - startsAt);

    const added = { source, level, startsAt, travel: this.travel, place, edge, gained, givesWayAt: null };
    source.onended = () => this.leave(added);
    const before = this.pieces.at(-1);
    if (before) this.giveWay(before, startsAt);
    if (isJoined) {
      level.gain.setValueAtTime(0, startsAt);
      level.gain.linearRampToValueAtTime(1, startsAt + JOIN);
    }
    if (edge !== null) this.giveWay(added, this.timeAt(edge));
    if (!this.hasBegun) this.startsAt = startsAt;
    this.hasBegun = true;
    this.pieces.push(added);
    this.next = edge;
    if (sound instanceof Tape) sound.fetchAhead(place, this.isReversed);
    // A loop begins anew there.
    if (isLast) pieceAt(sound, this.placeAt(0), this.isReversed);
  }

  /** Where the room is elsewhere, the piece that begins then is played a little faster or slower. */
  private keepPace(startsAt: number, place: number, way: number): number {
    if (startsAt < this.travel.since + RATE_GLIDE) return 0;
    const seconds = way / this.rate;
    const gained = this.order.pace?.gainWithin(seconds) ?? 0;
    const rate = (this.rate * seconds) / (seconds - gained);
    if (rate !== this.travel.rate) this.retime(steady(startsAt, this.coveredTo(place), rate));
    return gained;
  }

  /** The audio engine has gone on while the page was preparing a piece, which begins only now. */
  private noteSlip(seconds: number): void {
    if (seconds <= 0) return;
    this.order.pace?.slip(seconds);
    this.retime({ ...this.travel, since: this.travel.since + seconds });
  }

  private retime(travel: Travel): void {
    const { endsAt } = this;
    this.travel = travel;
    this.order.moved(endsAt);
  }

  private glide({ playbackRate }: AudioBufferSourceNode, time: number): void {
    const { since, rate, from } = this.travel;
    if (rate === from || time >= since + RATE_GLIDE) return;
    playbackRate.setValueAtTime(rateAt(this.travel, time), time);
    playbackRate.linearRampToValueAtTime(rate, since + RATE_GLIDE);
  }

  private giveWay(piece: SoundingPiece, at: number): void {
    const { gain } = piece.level;
    if (piece.givesWayAt !== null) gain.cancelScheduledValues(piece.givesWayAt);
    gain.setValueAtTime(1, at);
    gain.linearRampToValueAtTime(0, at + JOIN);
    piece.givesWayAt = at;
  }

  /** Takes back what would begin after that time. */
  private recall(time: number): void {
    const early = this.pieces.filter(({ startsAt }) => startsAt > time);
    for (const { source, level, gained } of early) {
      this.order.pace?.slip(gained);
      source.onended = null;
      source.stop();
      level.disconnect();
    }
    if (early[0]) this.next = early[0].place;
    this.pieces = this.pieces.filter((piece) => !early.includes(piece));
  }

  private leave(piece: SoundingPiece): void {
    piece.level.disconnect();
    this.pieces = this.pieces.filter((other) => other !== piece);
    if (this.pieces.length === 0 && this.next === null) this.order.ended();
  }
}
