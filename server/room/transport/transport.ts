import { positionAt, type ScoreSpan, scoreTimeAt } from "../../../common/scoreTime.ts";

export interface Position {
  /** World units along the scroll axis. */
  readonly playheadX: number;
  /** Score time in ms. */
  readonly elapsedTime: number;
}

/**
 * The one transport that the whole room follows. Its clock is a single instant: while the room plays, score
 * time is the time since `startTimestamp` times the rate. `now` is always ms of the server's monotonic clock.
 */
export interface Transport extends ScoreSpan, Position {
  readonly isPlaying: boolean;
  /** Negative plays backwards, never 0. */
  readonly speedMultiplier: number;
  /** How fast performers play what is written: a part of the rate above. */
  readonly tempo: number;
  readonly startTimestamp: number | null;
  /** How long the room has performed since the last rewind, the score's rests included: up to a stop, and since when. */
  readonly played: { readonly before: number; readonly since: number | null };
}

export const freshTransport: Transport = {
  scoreWidth: 0,
  duration: 600_000,
  reversed: false,
  playheadX: 0,
  elapsedTime: 0,
  isPlaying: false,
  speedMultiplier: 1,
  tempo: 1,
  startTimestamp: null,
  played: { before: 0, since: null },
};

export function whereItStands(transport: Transport, now: number): Position {
  const { startTimestamp, speedMultiplier, duration, playheadX, elapsedTime } = transport;
  if (startTimestamp === null) return { playheadX, elapsedTime };
  const scoreMs = Math.max(0, Math.min((now - startTimestamp) * speedMultiplier, duration));
  return { playheadX: positionAt(scoreMs, transport) ?? playheadX, elapsedTime: scoreMs };
}

export function playFrom(transport: Transport, position: Position, now: number): Transport {
  // Clients rewind to a place before which the score's first screen lies, and call that time 0: the drawing
  // decides, or clock and drawing would pull them apart.
  const scoreMs = scoreTimeAt(position.playheadX, transport) ?? position.elapsedTime;
  return {
    ...transport,
    ...position,
    isPlaying: true,
    startTimestamp: now - scoreMs / transport.speedMultiplier,
    played: { ...transport.played, since: transport.played.since ?? now },
  };
}

export function standAt(transport: Transport, position: Position, now: number): Transport {
  return {
    ...transport,
    ...position,
    isPlaying: false,
    startTimestamp: null,
    played: { before: playedFor(transport, now), since: null },
  };
}

/** Stands still because the score asks for it: the performance goes on. */
export function restAt(transport: Transport, position: Position, now: number): Transport {
  return { ...standAt(transport, position, now), played: transport.played };
}

/** Moves the playhead; a room that plays goes on from there. */
export function moveTo(transport: Transport, position: Position, now: number): Transport {
  const isRewind = position.elapsedTime === 0;
  const played = isRewind ? { before: 0, since: transport.isPlaying ? now : null } : transport.played;
  const moved = { ...transport, ...position, played };
  return transport.isPlaying ? playFrom(moved, position, now) : moved;
}

export function atRate(transport: Transport, speedMultiplier: number, now: number): Transport {
  const changed = { ...transport, speedMultiplier };
  return transport.isPlaying ? playFrom(changed, whereItStands(transport, now), now) : changed;
}

/** Takes a new length or direction of the score. The playhead goes where `placeAfter` says, or keeps its share of it. */
export function withSpan(
  transport: Transport,
  span: Required<ScoreSpan>,
  now: number,
  placeAfter: (x: number) => number | null = () => null,
): Transport {
  const stood = whereItStands(transport, now);
  const position =
    transport.scoreWidth === 0
      ? firstPlace(transport, stood, span)
      : samePlace(transport, stood, span, placeAfter(stood.playheadX));
  const measured = { ...transport, ...span, ...position };
  return transport.isPlaying ? playFrom(measured, position, now) : measured;
}

/** Before a page has told the score's width, only score time counts on; a place that nobody chose is the start. */
function firstPlace({ isPlaying }: Transport, stood: Position, span: ScoreSpan): Position {
  const isChosen = !isPlaying && stood.playheadX > 0;
  const playheadX = isChosen ? stood.playheadX : positionAt(stood.elapsedTime, span);
  return { ...stood, playheadX: playheadX ?? stood.playheadX };
}

function samePlace(before: Transport, stood: Position, span: ScoreSpan, x: number | null): Position {
  const share = scoreTimeAt(stood.playheadX, { ...before, duration: 1 }) ?? 0;
  // Music that was added before the first note is still to be played.
  if (x === null || share === 0) {
    return {
      elapsedTime: (stood.elapsedTime / before.duration) * span.duration,
      playheadX: positionAt(share, { ...span, duration: 1 }) ?? stood.playheadX,
    };
  }
  const playheadX = Math.max(0, Math.min(x, span.scoreWidth));
  // A rewind calls its place time 0, wherever that is.
  const elapsedTime = stood.elapsedTime === 0 ? 0 : (scoreTimeAt(playheadX, span) ?? 0);
  return { elapsedTime, playheadX };
}

/** How long the room has played since the last rewind, in ms. */
export function playedFor({ played }: Transport, now: number): number {
  return played.before + (played.since === null ? 0 : now - played.since);
}

/** Goes on from what the room had played before its server was started anew. */
export function withPlayed(transport: Transport, ms: number): Transport {
  return { ...transport, played: { ...transport.played, before: ms } };
}

/** Whether the room has run to the end that it plays toward. */
export function hasEnded(transport: Transport, now: number): boolean {
  if (!transport.isPlaying) return false;
  const end = transport.speedMultiplier > 0 ? transport.duration : 0;
  return whereItStands(transport, now).elapsedTime === end;
}
