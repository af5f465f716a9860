import { publishFields } from "../core/pageGlobals.ts";

/** Where this page stands in the score and how it moves. The playhead jumps through `relocate` alone. */
export interface TransportState {
  /** World units along the scroll axis; a reversed score begins at its full width. */
  playheadX: number;
  /** Score time at the playhead, in ms. */
  elapsedTime: number;
  /** Length of the score, in ms of score time. */
  duration: number;
  isPlaying: boolean;
  /** A seek is under the performer's hand: frames come and do nothing. */
  isSeeking: boolean;
  /** The rate of the moment; negative plays backwards, never 0. */
  speedMultiplier: number;
  /** The project's own rate, which speed cues multiply. */
  baseSpeedMultiplier: number;
  /** A pause cue or the end of a repeat holds the transport. */
  isMusicalPause: boolean;
  /** Off switch of every trigger that the playhead fires. */
  suppressCueTriggers: boolean;
  /** Coming frames without a crossing check. */
  _skipTriggerFrame: number;
  /** Another performer's hand moves the score: it stands still, and no cue fires, from one place to the next. */
  _isTeleporting: boolean;
}

/**
 * Written by `client/transport/` alone, and by tests. All others call the functions of that room. A project script may set
 * `playheadX`, and the next frame uses the value.
 */
export const ownTransport: TransportState = {
  playheadX: 0,
  elapsedTime: 0,
  duration: 600_000,
  isPlaying: false,
  isSeeking: false,
  speedMultiplier: 1,
  baseSpeedMultiplier: 1,
  isMusicalPause: false,
  suppressCueTriggers: false,
  _skipTriggerFrame: 0,
  _isTeleporting: false,
};

export const transport: Readonly<TransportState> = ownTransport;

publishFields(ownTransport, ...(Object.keys(ownTransport) as (keyof TransportState)[]));
