import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import type { Piece } from "../buffers/pieces.ts";
import { pieceAt, type Sound } from "../buffers/sounds.ts";
import { Tape } from "../buffers/tape.ts";
import type { Pace } from "./pace.ts";
import { placeIn, type Segment } from "./segment.ts";
import { SoundingPiece } from "./soundingPiece.ts";
import { coveredAt, RATE_GLIDE, rateAt, steady, type Travel, timeOf } from "./travel.ts";

/** Seconds before its start that a piece is handed to the audio engine: a page may be busy for that long. */
const AHEAD = 8;
const LOOK_MS = 500;
/** A piece that has not come in time is looked for so often. */
const MISSING_MS = 50;
/** Seconds by which a piece may come late and still be heard from its first sample. */
const LATEST = 0.02;
/**
 * Seconds from the audio clock's now until a sound can begin at its very moment. Firefox begins what is due now later than
 * it says, and the second piece would come too early.
 */
const SOONEST = navigator.userAgent.includes("Firefox") ? 0.02 : 0;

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

/** What is heard of a part of a sound: its pieces in a row, each started for its exact moment. A short sound has one. */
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
    const late = this.isTape ? Math.max(0, this.now + SOONEST - startsAt) : 0;
    order.pace?.slip(late);
    this.startsAt = startsAt + late;
    this.rate = Math.abs(speed);
    this.segment = { start: this.toSample(segment.start), end: this.toSample(segment.end) };
    this.travel = steady(this.toSample(this.startsAt), this.toSample(covered), this.rate);
    this.next = this.placeAt(this.travel.covered);
    this.lineUp();
  }

  /** On the audio clock. */
  get endsAt(): number {
    return timeOf(this.travel, this.length);
  }

  /** Seconds of the segment behind it, in its direction. */
  coveredAt(time: number): number {
    const piece = this.pieces.findLast(({ stretch }) => stretch.startsAt <= time) ?? this.pieces[0];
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
    last?.follow(this.travel, now);
    if (last && !last.stretch.isLast) last.giveWay(this.timeAt(last.stretch.end));
    this.lineUp();
  }

  stopAt(time: number): void {
    this.until = time;
    this.recall(time);
    for (const piece of this.pieces) piece.stop(time);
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
      if (due >= this.until) this.next = null;
      else if (due > this.now + AHEAD) break;
      else if (this.isTape && due < this.now - LATEST) this.catchUp();
      else {
        const piece = pieceAt(this.order.sound, this.next, this.isReversed);
        if (!piece) wait = MISSING_MS;
        if (!piece) break;
        this.add(piece, this.next);
      }
    }
    if (this.next !== null) this.timer = runAfter(wait, () => this.lineUp());
    else if (this.pieces.length === 0) queueMicrotask(() => this.order.ended());
  }

  /** Has a piece that comes late join in where it would be by now. Whoever begins it by hand waits for it. */
  private catchUp(): void {
    const covered = coveredAt(this.travel, this.now);
    if (!this.hasBegun && !this.order.pace) this.retime({ ...this.travel, since: this.toSample(this.now) });
    else this.next = covered < this.length ? this.placeAt(covered) : null;
  }

  private add(piece: Piece, place: number): void {
    const { isReversed } = this;
    const { sound, output } = this.order;
    const [turn, last] = isReversed ? [piece.from, this.segment.start] : [piece.to, this.segment.end];
    const isLast = isReversed ? turn <= last : turn >= last;
    const end = isLast ? last : turn;
    const startsAt = this.toSample(this.timeAt(place));
    const gained = this.hasBegun ? this.keepPace(startsAt, place, end) : 0;
    const isJoined = this.isTape && place !== this.placeAt(0);
    const stretch = { piece, isReversed, place, end, isLast, isJoined, startsAt, gained };
    const added = new SoundingPiece(stretch, this.travel, output, () => this.leave(added));
    if (this.until < Number.POSITIVE_INFINITY) added.stop(this.until);
    if (this.isTape) this.noteSlip(added, this.now - startsAt);
    this.pieces.at(-1)?.giveWay(startsAt);
    if (!isLast) added.giveWay(this.timeAt(end));
    if (!this.hasBegun) this.startsAt = startsAt;
    this.hasBegun = true;
    this.pieces.push(added);
    this.next = isLast ? null : end;
    if (sound instanceof Tape) sound.fetchAhead(place, isReversed);
    // A loop begins anew there.
    if (isLast) pieceAt(sound, this.placeAt(0), isReversed);
  }

  /** Where the room is elsewhere, the piece that begins then is played a little faster or slower. */
  private keepPace(startsAt: number, place: number, end: number): number {
    if (startsAt < this.travel.since + RATE_GLIDE) return 0;
    const seconds = Math.abs(end - place) / this.rate;
    const gained = this.order.pace?.gainWithin(seconds) ?? 0;
    const rate = (this.rate * seconds) / (seconds - gained);
    if (rate !== this.travel.rate) this.retime(steady(startsAt, this.coveredTo(place), rate));
    return gained;
  }

  /** The audio engine has gone on while the page was preparing a piece, which begins only now. */
  private noteSlip(piece: SoundingPiece, seconds: number): void {
    if (seconds <= 0) return;
    this.order.pace?.slip(seconds);
    this.retime({ ...this.travel, since: this.travel.since + seconds });
    piece.travel = this.travel;
  }

  private retime(travel: Travel): void {
    const { endsAt } = this;
    this.travel = travel;
    this.order.moved(endsAt);
  }

  /** Takes back what would begin after that time. */
  private recall(time: number): void {
    const early = this.pieces.filter(({ stretch }) => stretch.startsAt > time);
    for (const piece of early) {
      this.order.pace?.slip(piece.stretch.gained);
      piece.takeBack();
    }
    if (early[0]) this.next = early[0].stretch.place;
    this.pieces = this.pieces.filter((piece) => !early.includes(piece));
  }

  private leave(piece: SoundingPiece): void {
    this.pieces = this.pieces.filter((other) => other !== piece);
    if (this.pieces.length === 0 && this.next === null) this.order.ended();
  }
}
