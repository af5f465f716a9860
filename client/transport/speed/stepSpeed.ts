/** Bounds of the rate that buttons and keys can set, in either direction. */
const SPEED_MIN_MAGNITUDE = 0.1;
const SPEED_MAX_MAGNITUDE = 3;

/** The rate one step further: over zero, where the score would stand still, and never beyond the bounds. */
export function stepSpeed(speed: number, delta: number): number {
  const next = speed + delta;
  // A sum of tenths falls a little short of the bound.
  if (Math.abs(next) < SPEED_MIN_MAGNITUDE - 1e-9)
    return delta < 0 ? -SPEED_MIN_MAGNITUDE : SPEED_MIN_MAGNITUDE;
  const bounded = Math.min(SPEED_MAX_MAGNITUDE, Math.max(-SPEED_MAX_MAGNITUDE, next));
  return Math.round(bounded * 100) / 100;
}
