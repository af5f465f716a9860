import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { Play, type PlayPlan } from "./play.ts";

/** Seconds before its start that a play is handed to the audio engine, which joins it to the one before. */
const AHEAD = 0.1;
/** Milliseconds between two looks at an audio clock that may stand still. */
const PATIENCE_MS = 20;
/** A long play may end a little sooner than it was to. */
const LOOK_MS = 10_000;

export interface PlayLineOrder {
  readonly output: AudioNode;
  /** What comes after all that is lined up; null at the end. */
  next(): PlayPlan | null;
  /** The last play is over. */
  ended(): void;
}

/** Plays that follow each other without a gap, however busy the page is. */
export class PlayLine {
  private readonly order: PlayLineOrder;
  private plays: Play[] = [];
  private timer: Timer | undefined;

  constructor(order: PlayLineOrder) {
    this.order = order;
  }

  /** Begins now, or soon. */
  begin(plan: PlayPlan, startsAt = this.now): void {
    this.add(plan, startsAt);
    this.lineUp();
  }

  /** The play that is heard at that time. */
  at(time: number): Play | undefined {
    return this.plays.findLast(({ startsAt }) => startsAt <= time) ?? this.plays[0];
  }

  /** Sends those away that have not begun. Answers how many there were. */
  recall(): number {
    const early = this.plays.filter(({ startsAt }) => startsAt > this.now);
    for (const play of early) play.cut(this.now);
    this.plays = this.plays.filter((play) => !early.includes(play));
    return early.length;
  }

  /** Goes on behind the one that sounds. */
  lineUp(): void {
    callOff(this.timer);
    for (let last = this.plays.at(-1); !last || last.endsAt < this.now + AHEAD; ) {
      const plan = this.order.next();
      if (!plan) return;
      last = this.add(plan, Math.max(this.now, last?.endsAt ?? 0));
    }
    const wait = (this.plays.at(-1)!.endsAt - AHEAD - this.now) * 1000;
    this.timer = runAfter(Math.min(LOOK_MS, Math.max(PATIENCE_MS, wait)), () => this.lineUp());
  }

  /** Nothing more begins, and what sounds ends at that time. Answers false when nothing sounds. */
  stopAt(time: number): boolean {
    callOff(this.timer);
    for (const play of this.plays) play.stopAt(time);
    return this.plays.length > 0;
  }

  cut(): void {
    callOff(this.timer);
    for (const play of this.plays) play.cut(this.now);
    this.plays = [];
  }

  private get now(): number {
    return this.order.output.context.currentTime;
  }

  private add(plan: PlayPlan, startsAt: number): Play {
    const play: Play = new Play(plan, startsAt, this.order.output, () => this.leave(play));
    this.plays.push(play);
    return play;
  }

  private leave(play: Play): void {
    this.plays = this.plays.filter((other) => other !== play);
    if (this.plays.length > 0) return;
    // The page was too busy to line up the next one in time.
    this.lineUp();
    if (this.plays.length === 0) this.order.ended();
  }
}
