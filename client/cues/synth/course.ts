/** A stretch of a course: from `since` on, until the next one begins. Seconds of the audio clock. */
interface Leg {
  readonly since: number;
  /** The end of a straight leg, which then keeps its value; null for one that only comes nearer and nearer. */
  readonly until: number | null;
  at(time: number): number;
}

/** Where a parameter is to be, and when. */
export interface Point {
  readonly at: number;
  readonly value: number;
}

/** Legs kept, so that what is planned ahead can still be changed. */
const KEPT = 40;

/**
 * Where a parameter of the audio graph goes. Browsers tell only where it is now, so its course is written down here:
 * a change can begin at any moment, also in the middle of a ramp or before one that is still to come, and nothing
 * jumps.
 */
export class Course {
  private readonly parameter: AudioParam;
  private readonly start: number;
  private legs: Leg[] = [];

  constructor(parameter: AudioParam) {
    this.parameter = parameter;
    this.start = parameter.value;
  }

  at(time: number): number {
    return this.legs.findLast(({ since }) => since <= time)?.at(time) ?? this.start;
  }

  /** Where the leg leads that is under way then. */
  goalAt(time: number): number {
    const leg = this.legs.findLast(({ since }) => since <= time);
    return leg ? leg.at(leg.until ?? Number.POSITIVE_INFINITY) : this.start;
  }

  /** Straight from where it is at `since` to each point in turn, in place of all that was planned from then on. */
  through(since: number, points: readonly Point[]): void {
    let from = { at: since, value: this.leaveAt(since) };
    for (const to of points) {
      this.parameter.linearRampToValueAtTime(to.value, to.at);
      this.legs.push(straight(from, to));
      from = to;
    }
  }

  /** Straight to a value, within so many seconds; at once only where nothing can be heard yet. */
  to(value: number, since: number, seconds = 0): void {
    if (seconds > 0) {
      this.through(since, [{ at: since + seconds, value }]);
      return;
    }
    this.leaveAt(since);
    this.parameter.setValueAtTime(value, since);
    this.legs.push({ since, until: since, at: () => value });
  }

  /** Comes nearer and nearer: after `seconds`, two thirds of the difference are gone. */
  approach(value: number, since: number, seconds: number): void {
    const from = this.leaveAt(since);
    this.parameter.setTargetAtTime(value, since, seconds);
    const at = (time: number) => value + (from - value) * Math.exp((since - time) / seconds);
    this.legs.push({ since, until: null, at });
  }

  /** Forgets what was planned from then on. What is under way goes on up to there. */
  private leaveAt(time: number): number {
    const value = this.at(time);
    const leg = this.legs.findLast(({ since }) => since < time);
    this.legs = this.legs.filter(({ since }) => since < time).slice(-KEPT);
    this.parameter.cancelScheduledValues(time);
    if (leg?.until && leg.until >= time) this.parameter.linearRampToValueAtTime(leg.at(time), time);
    this.parameter.setValueAtTime(value, time);
    return value;
  }
}

function straight(from: Point, to: Point): Leg {
  const slope = to.at > from.at ? (to.value - from.value) / (to.at - from.at) : 0;
  return {
    since: from.at,
    until: to.at,
    at: (time) => (time >= to.at ? to.value : from.value + slope * (time - from.at)),
  };
}
