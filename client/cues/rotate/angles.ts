/** Degrees 0 to 360, 360 left out. */
export function wrapAngle(degrees: number): number {
  const rest = degrees % 360;
  return Number.isFinite(rest) ? (rest < 0 ? (rest + 360) % 360 : rest + 0) : 0;
}

/** The shorter way from one angle to another, in degrees; half a turn keeps the direction in which it is written. */
export function shortestArc(from: number, to: number): number {
  const turn = to - from;
  if (turn > 180) return turn - 360;
  return turn < -180 ? turn + 360 : turn;
}
