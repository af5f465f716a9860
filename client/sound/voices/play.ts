import { getReversedBuffer } from "../buffers/reversedBuffer.ts";
import { SILENCE, standsStill } from "../graph/build.ts";
import { connectAllChannels } from "./allChannels.ts";
import type { Segment } from "./segment.ts";
import { coveredAt, RATE_GLIDE, rateAt, type Travel, timeOf } from "./travel.ts";

/** One run through a part of a file. */
export interface PlayPlan {
  readonly buffer: AudioBuffer;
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
}

/** Seconds in which a play is cut off, or begins in the middle of a sound, so that it does not click. */
const CUT = 0.005;

export class Play {
  readonly plan: PlayPlan;
  /** Seconds of the audio clock. */
  readonly startsAt: number;
  endsAt: number;

  private readonly source: AudioBufferSourceNode;
  /** Its fades, on their own: the voice's level can change meanwhile. */
  private readonly envelope: GainNode;
  private travel: Travel;

  constructor(plan: PlayPlan, startsAt: number, output: AudioNode, ended: () => void) {
    const { buffer, segment, speed, covered } = plan;
    const { context } = output;
    const rate = Math.abs(speed);
    this.plan = plan;
    this.startsAt = startsAt;
    this.endsAt = startsAt + (this.length - covered) / rate;
    this.travel = { since: startsAt, covered, rate, from: rate };
    this.envelope = new GainNode(context);
    this.source = new AudioBufferSourceNode(context, {
      buffer: speed < 0 ? getReversedBuffer(buffer) : buffer,
      playbackRate: rate,
    });
    connectAllChannels(this.source, this.envelope);
    this.envelope.connect(output);
    this.source.onended = () => {
      this.envelope.disconnect();
      ended();
    };
    this.shape();
    const offset = speed < 0 ? buffer.duration - segment.end : segment.start;
    this.source.start(startsAt, offset + covered, this.length - covered);
  }

  /** Seconds of the file behind it, in its direction. */
  coveredAt(time: number): number {
    return Math.min(this.length, coveredAt(this.travel, time));
  }

  /** Glides to another rate, in the direction it has. */
  setRate(rate: number, now: number): void {
    if (rate === this.travel.rate) return;
    const { playbackRate } = this.source;
    const from = rateAt(this.travel, now);
    playbackRate.cancelScheduledValues(now);
    playbackRate.setValueAtTime(from, now);
    playbackRate.linearRampToValueAtTime(rate, now + RATE_GLIDE);
    this.travel = { since: now, covered: this.coveredAt(now), rate, from };
    const fadeBefore = this.endsAt - this.plan.fadeOut;
    this.endsAt = timeOf(this.travel, this.length);
    if (this.plan.fadeOut > 0) this.moveFadeOut(fadeBefore, now);
  }

  /** Ends it with all that sounds, and whoever waits for its end is not told. */
  cut(now: number): void {
    const { gain, context } = this.envelope;
    this.source.onended = () => this.envelope.disconnect();
    if (standsStill(context)) this.envelope.disconnect();
    const level = gain.value;
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(level, now);
    gain.linearRampToValueAtTime(0, now + CUT);
    this.source.stop(now + CUT);
  }

  stopAt(time: number): void {
    this.source.stop(time);
  }

  private get length(): number {
    return this.plan.segment.end - this.plan.segment.start;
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

  /** The play ends at another time than planned. Its fade-out was to begin at `planned`. */
  private moveFadeOut(planned: number, now: number): void {
    const { gain } = this.envelope;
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
