import { callOff, runAfter, type Timer } from "../../core/runAfter.ts";
import { standsStill } from "../../sound/graph/build.ts";
import type { Step } from "./stepPattern.ts";

/** Seconds before its time that a step is handed to the audio engine. */
const AHEAD = 0.2;
/** Seconds by which the audio clock may differ before it counts as having stood still. */
const SLACK = 0.05;
/** Of a smaller difference, the clocks drift, this share is made good with each step. */
const CORRECTION = 0.02;

export interface Stepping {
  /** Null at the end. */
  next(): Step | null;
  /** Plans a step for this time of the audio clock. Left out while nobody could hear it, but for the first. */
  plan(step: Step, at: number): void;
  /** The step is heard from now on. */
  begun(step: Step): void;
  ended(): void;
}

export interface StepStart {
  readonly due: number;
  readonly at: number;
}

/**
 * Steps one after the other, in time however busy the page is. They go by the page's clock: a page that is muted, or
 * was held up, goes on where the others are by then.
 */
export class StepLine {
  private readonly audio: BaseAudioContext;
  private readonly stepping: Stepping;
  private readonly timers = new Set<Timer>();
  /** Of the page's clock, in seconds. */
  private nextAt: number;
  /** From the page's clock to that of the audio. */
  private offset: number;
  private readonly earliest: number;
  private hasBegun = false;

  /** The steps count from `due`, on the audio clock, and the first one is heard from `at` on. */
  constructor(audio: BaseAudioContext, { due, at }: StepStart, stepping: Stepping) {
    this.audio = audio;
    this.stepping = stepping;
    this.offset = audio.currentTime - pageNow();
    this.earliest = at;
    this.nextAt = due - this.offset;
    this.lineUp();
  }

  stop(): void {
    for (const timer of this.timers) callOff(timer);
    this.timers.clear();
  }

  private lineUp(): void {
    this.followClock();
    while (this.nextAt <= pageNow() + AHEAD) {
      const step = this.stepping.next();
      if (!step) {
        this.stepping.ended();
        return;
      }
      const at = this.nextAt;
      this.nextAt += step.length;
      // A page that was held up leaves out what is over.
      if (this.nextAt <= pageNow()) continue;
      const soonest = this.hasBegun ? this.audio.currentTime : this.earliest;
      if (!this.hasBegun || !standsStill(this.audio))
        this.stepping.plan(step, Math.max(at + this.offset, soonest));
      this.hasBegun = true;
      this.at(at, () => this.stepping.begun(step));
    }
    this.at(this.nextAt - AHEAD, () => this.lineUp());
  }

  private followClock(): void {
    const difference = this.audio.currentTime - pageNow() - this.offset;
    this.offset += Math.abs(difference) > SLACK ? difference : CORRECTION * difference;
  }

  private at(time: number, task: () => void): void {
    const timer = runAfter(Math.max(0, time - pageNow()) * 1000, () => {
      this.timers.delete(timer);
      task();
    });
    this.timers.add(timer);
  }
}

const pageNow = (): number => performance.now() / 1000;
