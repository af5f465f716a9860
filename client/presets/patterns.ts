/*
 * Computes the named patterns as lists of points around the middle 0.5, 0.5, each pattern with its
 * time between points and whether it loops. Circle is a Lissajous figure with fixed frequencies;
 * the others have functions of their own. Only the random walk holds its points within limits, so
 * a radius above 0.5 can lead outside 0..1.
 */
import { seededRandom } from "../../common/seededRandom.ts";
import { shuffle } from "../parser/patternGenerator.ts";

/** Paths by which a handle is led round its pad, as points 0..1. Angles in radians. */
export interface PatternOptions {
  readonly steps?: number;
  readonly freqX?: number;
  readonly freqY?: number;
  readonly phaseX?: number;
  readonly phaseY?: number;
  /** Of a circle. */
  readonly startAngle?: number;
  /** From the middle to the farthest point, and for a spiral where it begins. */
  readonly radius?: number;
  readonly innerRadius?: number;
  readonly turns?: number;
  readonly stepSize?: number;
  /** With the same number, a random path is the same on every page. */
  readonly seed?: number;
  readonly cols?: number;
  readonly rows?: number;
  readonly padding?: number;
  readonly order?: string;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Pattern {
  /** Seconds from point to point. */
  readonly dur: number;
  readonly loop: boolean;
  points(options: PatternOptions): Point[];
}

const { PI, sin, cos } = Math;

export const PATTERNS = {
  Lissajous: { dur: 0.5, loop: true, points: lissajous },
  Circle: {
    dur: 0.5,
    loop: true,
    // The options are spread first, so frequencies and phases from the caller are overruled.
    // Having y a quarter turn ahead makes the circle: with startAngle 0 and radius 0.45 the first
    // point is 0.5, 0.95.
    points: ({ startAngle = 0, ...options }) =>
      lissajous({ ...options, freqX: 1, freqY: 1, phaseX: startAngle, phaseY: startAngle + PI / 2 }),
  },
  Spiral: { dur: 0.3, loop: false, points: spiral },
  RandomWalk: { dur: 0.8, loop: true, points: randomWalk },
  Grid: { dur: 0.5, loop: true, points: grid },
} satisfies Record<string, Pattern>;

/**
 * Rounds the number of points, and gives none for a negative one.
 */
const count = (length: number) =>
  Array.from({ length: Math.max(0, Math.round(length)) }, (_, index) => index);

function lissajous(options: PatternOptions): Point[] {
  const { steps = 32, freqX = 3, freqY = 2, phaseX = 0, phaseY = PI / 2, radius = 0.45 } = options;
  return count(steps).map((index) => {
    // Divides by the number of steps, not by one less: the last of 32 points is at 31/32 of the
    // way, so a loop does not stand on its first point twice.
    const t = (2 * PI * index) / steps;
    return { x: 0.5 + radius * sin(freqX * t + phaseX), y: 0.5 + radius * sin(freqY * t + phaseY) };
  });
}

function spiral({ steps = 64, turns = 3, innerRadius = 0.1, radius = 0.5 }: PatternOptions): Point[] {
  return count(steps).map((index) => {
    // Ends one step short of the full radius: with the usual values the last distance is 0.1 + 0.4
    // * 63/64, about 0.494.
    const t = index / steps;
    const angle = 2 * PI * turns * t;
    const distance = innerRadius + (radius - innerRadius) * t;
    return { x: 0.5 + distance * cos(angle), y: 0.5 + distance * sin(angle) };
  });
}

function randomWalk({ steps = 16, stepSize = 0.15, seed }: PatternOptions): Point[] {
  const random = randomBy(seed);
  const within = (value: number) => Math.min(Math.max(value, 0.05), 0.95);
  let place = { x: 0.5, y: 0.5 };
  // The middle itself is not returned; the first point is already one step away from it.
  return count(steps).map(() => {
    const angle = random() * 2 * PI;
    place = { x: within(place.x + stepSize * cos(angle)), y: within(place.y + stepSize * sin(angle)) };
    return place;
  });
}

function grid({ cols = 4, rows = 4, padding = 0.1, order = "row", seed }: PatternOptions): Point[] {
  // A single column or row stands in the middle.
  const along = (index: number, length: number) =>
    length > 1 ? padding + (index / (length - 1)) * (1 - 2 * padding) : 0.5;
  // With four columns and padding 0.1, x takes the values 0.1, 0.367, 0.633 and 0.9, row after
  // row.
  const points = count(rows).flatMap((row) =>
    count(cols).map((col) => ({ x: along(col, cols), y: along(row, rows) })),
  );
  if (order === "col") return points.sort((one, other) => one.x - other.x || one.y - other.y);
  return order === "random" ? shuffle(points, randomBy(seed)) : points;
}

const randomBy = (seed: number | undefined) => (seed === undefined ? Math.random : seededRandom(seed));
