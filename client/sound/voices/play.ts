import type { Sound } from "../buffers/sounds.ts";
import { SILENCE, standsStill } from "../graph/build.ts";
import type { Pace } from "./pace.ts";
import { PieceLine } from "./pieceLine.ts";
import type { Segment } from "./segment.ts";

/** One run through a part of a file. */
export interface PlayPlan {
  readonly sound: Sound;
  readonly segment: Segment;
  /** Negative to play backwards. */
  readonly speed: number;
  /** Seconds of the file already behind it, when it goes on after a pause. */
  readonly covered: number;
  /** Seconds. */
  readonly fadeIn: number;
  readonly fadeOut: number;
  /** The level that the voice gives it, so that fades of soft and loud voices begin equally soft. */
  readonly amp: number;
  /** For what is long enough to come apart from the room. */
  readonly pace?: Pace | undefined;
}

/** Seconds in which a play is cut off, or begins in the middle of a sound, so that it does not click. */
const CUT = 0.005;

/** Seconds by which nobody hears that a fade comes at another time. */
const MOVED = 0.001;

export class Play {
  readonly plan: PlayPlan;
  /** Seconds of the audio clock. */
  readonly startsAt: number;

  private readonly line: PieceLine;
  /** Its fades, on their own: the voice's level can change meanwhile. */
  private readonly envelope: GainNode;
  private isCut = false;

  constructor(plan: PlayPlan, startsAt: number, output: AudioNode, ended: () => void) {
    this.plan = plan;
    this.envelope = new GainNode(output.context);
    this.envelope.connect(output);
    this.line = new PieceLine({
      ...plan,
      startsAt,
      output: this.envelope,
      moved: (endedAt) => this.moveFadeOut(endedAt),
      ended: () => {
        this.envelope.disconnect();
        if (!this.isCut) ended();
      },
    });
    this.startsAt = this.line.startsAt;
    this.shape();
  }

  get endsAt(): number {
    return this.line.endsAt;
  }

  /** Seconds of the file behind it, in its direction. */
  coveredAt(time: number): number {
    return this.line.coveredAt(time);
  }

  /** Glides to another rate, in the direction it has. */
  setRate(rate: number, now: number): void {
    this.line.setRate(rate, now);
  }

  /** Ends it with all that sounds, and nobody is told who waits for its end. */
  cut(now: number): void {
    const { gain, context } = this.envelope;
    this.isCut = true;
    if (standsStill(context)) this.envelope.disconnect();
    const level = gain.value;
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(level, now);
    gain.linearRampToValueAtTime(0, now + CUT);
    this.line.stopAt(now + CUT);
  }

  stopAt(time: number): void {
    this.line.stopAt(time);
  }

  /** Plans both fades. */
  private shape(): void {
    const { covered, fadeIn, fadeOut } = this.plan;
    const { gain } = this.envelope;
    const isJoined = covered > 0 && fadeIn < CUT;
    const isUp = this.startsAt + (isJoined ? CUT : fadeIn);
    gain.setValueAtTime(isJoined ? 0 : fadeIn > 0 ? this.floor : 1, this.startsAt);
    if (isJoined) gain.linearRampToValueAtTime(1, isUp);
    else if (fadeIn > 0) gain.exponentialRampToValueAtTime(1, isUp);
    if (fadeOut === 0) return;
    // A play too short for both fades turns at its loudest.
    if (this.endsAt - fadeOut > isUp) gain.setValueAtTime(1, this.endsAt - fadeOut);
    gain.exponentialRampToValueAtTime(this.floor, this.endsAt);
  }

  /** The play ends at another time than planned. */
  private moveFadeOut(endedAt: number): void {
    // It has been shaped by then.
    if (this.plan.fadeOut === 0 || !this.line) return;
    if (Math.abs(endedAt - this.endsAt) < MOVED) return;
    const { gain, context } = this.envelope;
    const now = context.currentTime;
    const planned = endedAt - this.plan.fadeOut;
    const isUp = this.startsAt + this.plan.fadeIn;
    const begin = Math.max(now, isUp, this.endsAt - this.plan.fadeOut);
    if (begin >= this.endsAt) return;
    const level = planned <= now || begin === now ? gain.value : 1;
    gain.cancelScheduledValues(Math.max(now, planned));
    gain.setValueAtTime(level, begin);
    gain.exponentialRampToValueAtTime(this.floor, this.endsAt);
  }

  private get floor(): number {
    return Math.min(1, SILENCE / Math.max(SILENCE, this.plan.amp));
  }
}
