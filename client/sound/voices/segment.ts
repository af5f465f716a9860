/** The part of a file that a play goes through, in seconds of the file. */
export interface Segment {
  readonly start: number;
  readonly end: number;
}

/** Where a play begins and ends, as its cue says. */
export interface Bounds {
  readonly in: number;
  /** 0 for the end of the file. */
  readonly out: number;
  /** The length from `in` on, which wins over `out`; 0 when none is set. */
  readonly seg: number;
}

/** No play is shorter, so that something is heard, and loops don't run wild. */
const SHORTEST = 0.01;

export function segmentOf(duration: number, bounds: Bounds): Segment {
  const start = Math.min(Math.max(0, bounds.in), Math.max(0, duration - SHORTEST));
  const end = endOf(duration, bounds, start);
  return { start, end: Math.min(duration, Math.max(end, start + SHORTEST)) };
}

function endOf(duration: number, { out, seg }: Bounds, start: number): number {
  if (seg > 0) return start + seg;
  return out > 0 && out <= duration ? out : duration;
}

/** Where in its plays a sound is that has begun some seconds ago. */
export interface Join {
  /** Plays that are over. */
  readonly plays: number;
  /** Seconds of the segment that are behind it. */
  readonly covered: number;
}

export function joinIn({ start, end }: Segment, speed: number, missed: number): Join {
  const length = end - start;
  const covered = missed * Math.abs(speed);
  return { plays: Math.floor(covered / length), covered: covered % length };
}

/** A negative speed goes through the segment from its end. */
export function placeIn({ start, end }: Segment, speed: number, covered: number): number {
  return speed < 0 ? end - covered : start + covered;
}

/** Where in the file a sound is first heard by somebody who has missed some seconds of it. */
export function beginningOf(
  duration: number,
  { speed, ...bounds }: Bounds & { readonly speed: number },
  missed = 0,
) {
  const segment = segmentOf(duration, bounds);
  return placeIn(segment, speed, joinIn(segment, speed, missed).covered);
}
