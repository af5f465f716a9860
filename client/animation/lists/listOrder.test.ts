/*
 * Checks the order in which a list is gone through, and that phaseOf undoes placeAt in both
 * directions.
 */
import { expect, test } from "vitest";
import { LIST_START, type ListPlace, nextPlace, phaseOf, placeAt } from "./listOrder.ts";

// Visits read index/passes. Turning back repeats the end item, as in 2/0 2/1, because a new pass
// starts where the last one ended.
test.each([
  ["round and round", 3, false, "0/0 1/0 2/0 0/1 1/1"],
  ["there and back", 3, true, "0/0 1/0 2/0 2/1 1/1 0/1 0/2 1/2"],
  ["one item", 1, true, "0/0 0/1 0/2"],
])("%s through %i items", (_, length, turns, visits) => {
  const seen: string[] = [];
  for (
    let place = LIST_START;
    seen.length < visits.split(" ").length;
    place = nextPlace(place, length, turns)
  )
    seen.push(`${place.index}/${place.passes}`);
  expect(seen.join(" ")).toBe(visits);
});

// 0.375 of four items is 1.5 along, halfway to item 1 either way. On a boundary the direction
// decides: 0.5 is 2 along, so item 2 going there and item 1 coming back.
test.each<[phase: number, index: number, direction: ListPlace["direction"], progress: number]>([
  [0, 0, 1, 0],
  [0.375, 1, 1, 0.5],
  [0.375, 1, -1, 0.5],
  [1, 3, 1, 1],
  [1, 3, -1, 0],
  [0, 0, -1, 1],
  [0.5, 2, 1, 0],
  [0.5, 1, -1, 0],
])(
  "a phase of %f in four items is on the way to item %i, in direction %i, at %f",
  (phase, index, direction, progress) => {
    const place = { index, direction, passes: 0 };
    expect(placeAt(phase, direction, 4)).toEqual({ place, progress });
    expect(phaseOf(place, progress, 4)).toBe(phase);
  },
);
