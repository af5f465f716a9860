/*
 * Makes functions that tell where a source is at each share of its travel. Each maker fixes its
 * settings first, and the function it returns depends on t alone, so it can be asked in any order.
 * Most work the place out by formula; the random walk draws its points beforehand and blends
 * between neighbours.
 */
import { lerpAzimuth, lerpSpatial, type TrajectoryPoint } from "./between.ts";

/** Where a source is at 0..1 of its trajectory. */
export type Trajectory = (t: number) => TrajectoryPoint;

/**
 * 0 gives -90, 0.5 gives 0 and 1 gives 90.
 */
const heightOf = (elevation: number) => (elevation - 0.5) * 180;
/** There and back, slow at both ends. */
const swing = (turns: number) => 0.5 - 0.5 * Math.cos(turns * Math.PI);

/** Trajectories through a field or a dome. Elevation 0..1 is 0.5 at the horizon. */
export const generators = {
  circularOrbit:
    (radius = 0.7, elevation = 0.5, revolutions = 1): Trajectory =>
    (t) => ({ azi: (t * 360 * revolutions) % 360, elev: heightOf(elevation), dist: radius }),

  spiral:
    (startR = 0.1, endR = 0.9, elevation = 0.5, revolutions = 3): Trajectory =>
    (t) => ({
      azi: (t * 360 * revolutions) % 360,
      elev: heightOf(elevation),
      dist: startR + (endR - startR) * t,
    }),

  lissajous:
    (a = 3, b = 2, delta = Math.PI / 2, radius = 0.7): Trajectory =>
    (t) => {
      // x leads to the right and y to the front, so atan2(x, y) counts clockwise from the front.
      // Their hypotenuse is at most the root of 2, and dividing by it keeps the distance within
      // the radius.
      const [x, y] = [Math.sin(a * 2 * Math.PI * t + delta), Math.sin(b * 2 * Math.PI * t)];
      const azi = ((Math.atan2(x, y) * 180) / Math.PI + 360) % 360;
      return { azi, elev: 0, dist: (radius * Math.hypot(x, y)) / Math.SQRT2 };
    },

  // One swing takes the whole of t, so it ends at aziB. By default it crosses the front, as 315 to
  // 45 is 90 degrees that way.
  pendulum:
    (aziA = 315, aziB = 45, radius = 0.6, elevation = 0.5): Trajectory =>
    (t) => ({ azi: lerpAzimuth(aziA, aziB, swing(t)), elev: heightOf(elevation), dist: radius }),

  randomWalk,

  zenithDive:
    (azimuth = 0, cycles = 1): Trajectory =>
    (t) => ({ azi: azimuth, elev: 90 * (1 - swing(2 * t * cycles)), dist: 1 }),

  // With more than one revolution the sine falls below 0 in every second one; there the source
  // stays on the horizon.
  hemisphereSweep:
    (startAzi = 0, revolutions = 1): Trajectory =>
    (t) => ({
      azi: (startAzi + t * revolutions * 360) % 360,
      elev: Math.max(0, 90 * Math.sin(t * revolutions * Math.PI)),
      dist: 1,
    }),

  domeSpiral:
    (revolutions = 3, ascending = true): Trajectory =>
    (t) => ({ azi: (t * 360 * revolutions) % 360, elev: 90 * (ascending ? t : 1 - t), dist: 1 }),
};

const STEPS = 200;

/** A random walk, which is the same on every page for the same seed. */
function randomWalk(stepSize = 5, radius = 0.5, seed = 42): Trajectory {
  let state = seed;
  const draw = () => {
    // The product stays below 2 ** 53 for a state below 2 ** 32, so the remainder is exact and
    // every page draws the same numbers.
    state = (1664525 * state + 1013904223) % 2 ** 32;
    return state / (2 ** 32 - 1) - 0.5;
  };
  const within = (low: number, value: number, high: number) => Math.min(high, Math.max(low, value));
  let last: TrajectoryPoint = { azi: 0, elev: 0, dist: radius };
  const points = [last];
  for (let step = 0; step < STEPS; step++) {
    // The order of the three draws is part of the result: changing it changes the walk for every
    // seed.
    last = {
      azi: (last.azi + draw() * stepSize * 2 + 360) % 360,
      elev: within(-90, last.elev + draw() * stepSize, 90),
      dist: within(0.05, last.dist + draw() * stepSize * 0.02, 1),
    };
    points.push(last);
  }
  return (t) => {
    const along = within(0, t, 1) * STEPS;
    // At t = 1 this is the last point, and the one after it does not exist, so `last` stands in.
    const from = points[Math.floor(along)] ?? last;
    return lerpSpatial(from, points[Math.floor(along) + 1] ?? last, along % 1);
  };
}
