/** Friction is given for steps of this length. */
const STEP_S = 0.016;

export interface Glide {
  /** World units per second; its sign is the direction. */
  readonly speed: number;
  /** World units. */
  readonly distance: number;
}

/**
 * How far a score glides by itself within some seconds, and how fast it is then. A glide ends at the same place
 * however many frames it takes. `friction` is the share of the speed that a step leaves: below 1.
 */
export function glideStep(speed: number, seconds: number, friction: number): Glide {
  const left = friction ** (seconds / STEP_S);
  return { speed: speed * left, distance: (speed * (1 - left) * STEP_S) / -Math.log(friction) };
}
