import { publishFields } from "../core/pageGlobals.ts";

/** A section that the playhead plays several times. */
export interface RepeatState {
  /** The repeat's own cue. */
  readonly cueId: string;
  /** The cue that ends the section, or "self". */
  readonly endId: string;
  readonly count: number;
  readonly isInfinite?: boolean;
  /** "p" plays every other pass backwards. */
  readonly directionMode?: string;
  /** "stop" stops the transport after the last pass. */
  readonly action?: string;
  /** The cue to go on from after the last pass, or "self". */
  readonly resumeId?: string;
  active: boolean;
  currentCount: number;
  currentlyReversing?: boolean;
  /** Milliseconds of the wall clock. */
  lastTriggerTime?: number;
  /** This page's own fields: no message from the server changes them. */
  ready: boolean;
  busy: boolean;
  jumpCooldownUntil: number;
  initialJumpDone: boolean;
  recovered: boolean;
}

export interface Repeats {
  repeatStateMap: Map<string, RepeatState>;
}

export const repeats: Repeats = { repeatStateMap: new Map() };

publishFields(repeats, "repeatStateMap");
