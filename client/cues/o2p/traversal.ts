/** Which part of its path an object travels, and how. */
export interface Traversal {
  readonly mode: string;
  /** Positions 0..1. */
  readonly start: number;
  readonly end: number;
  readonly isClosed: boolean;
}

/**
 * Where an object is on its path, 0..1, from how much of its traversal is over. `direction` is -1 on the way back.
 *
 * Who starts in the middle of a whole path goes round: on from its end to its beginning, and back to the start.
 */
export function positionOn({ mode, start, end, isClosed }: Traversal, phase: number, direction = 1): number {
  const between = (share: number) => start + (end - start) * share;
  if (mode === "alternate") {
    if (isClosed) return round(start + direction * phase);
    return between(direction > 0 ? phase : 1 - phase);
  }
  const goesRound = start !== 0 && end === 1;
  if (mode === "reverse") return goesRound ? round(start - phase) : between(1 - phase);
  return goesRound && mode === "forward" ? round(start + phase) : between(phase);
}

function round(position: number): number {
  return position - Math.floor(position);
}

const LOOKS = 200;

/** How much of a traversal is over where an object comes closest to a position. `place` tells where it is by then. */
export function phaseNear(position: number, place: (phase: number) => number): number {
  const away = (phase: number) => Math.abs(place(phase) - position);
  let best = 0;
  for (let look = 1; look <= LOOKS; look++) if (away(look / LOOKS) < away(best)) best = look / LOOKS;
  for (let step = 1 / LOOKS / 2; step > 1e-7; step /= 2)
    for (const next of [best - step, best + step])
      if (next >= 0 && next <= 1 && away(next) < away(best)) best = next;
  return best;
}
