import { expect, test } from "vitest";
import { type JourneyMode, type Leg, legForT, nextLeg } from "./journey.ts";

test.each<[JourneyMode, number, visits: number[], shares: number[]]>([
  ["once", 3, [0, 1, 2], [1 / 3, 2 / 3, 1]],
  ["loop", 3, [0, 1, 2, -1, 0, 1], [1 / 3, 2 / 3, 1, 0, 1 / 3, 2 / 3]],
  ["alternate", 3, [0, 1, 2, 1, 0, -1, 0, 1], [1 / 3, 2 / 3, 1, 2 / 3, 1 / 3, 0, 1 / 3, 2 / 3]],
  ["alternate", 1, [0, -1, 0, -1], [1, 0, 1, 0]],
  ["loop", 1, [0, -1, 0, -1], [1, 0, 1, 0]],
])("%s over %i waypoints", (mode, count, visits, shares) => {
  const legs: Leg[] = [];
  for (
    let leg = nextLeg(null, mode, count);
    leg && legs.length < visits.length;
    leg = nextLeg(leg, mode, count)
  )
    legs.push(leg);
  expect(legs.map(({ index }) => index)).toEqual(visits);
  expect(legs.map(({ to }) => to)).toEqual(shares);
  // Each leg begins where the one before it has ended.
  expect(legs.slice(1).map(({ from }) => from)).toEqual(shares.slice(0, -1));
});

test.each<[JourneyMode, t: number, direction: number, index: number, progress: number]>([
  ["alternate", 0.6, 1, 2, 0.4],
  ["alternate", 0.6, -1, 1, 0.6],
  ["alternate", 0.1, -1, -1, 0.6],
  ["alternate", 1, 1, 3, 1],
  ["alternate", 1, -1, 2, 0],
  ["loop", 0.3, -1, -1, 0.7],
  ["once", Number.NaN, 1, 0, 0],
])(
  "%s: at %f of four waypoints, in direction %i, it is on the way to %i",
  (mode, t, direction, index, progress) => {
    const found = legForT(t, direction, mode, 4);
    expect(found.leg.index).toBe(index);
    expect(found.progress).toBeCloseTo(progress, 6);
    expect(found.leg.from + (found.leg.to - found.leg.from) * found.progress).toBeCloseTo(t || 0, 6);
  },
);
