/**
 * Blends two places part by part; only the bearing needs care, since it wraps at 360.
 */
export interface TrajectoryPoint {
  /** Degrees. */
  readonly azi: number;
  readonly elev: number;
  readonly dist: number;
}

/** The shorter way round. */
export function lerpAzimuth(a: number, b: number, t: number): number {
  let turn = b - a;
  if (turn > 180) turn -= 360;
  else if (turn < -180) turn += 360;
  // From 350 to 10 the turn -340 becomes 20, so half way gives 360 % 360 = 0.
  const azimuth = (a + turn * t) % 360;
  return azimuth < 0 ? azimuth + 360 : azimuth;
}

export function lerpSpatial(a: TrajectoryPoint, b: TrajectoryPoint, t: number): TrajectoryPoint {
  return {
    azi: lerpAzimuth(a.azi, b.azi, t),
    elev: a.elev + (b.elev - a.elev) * t,
    dist: a.dist + (b.dist - a.dist) * t,
  };
}
