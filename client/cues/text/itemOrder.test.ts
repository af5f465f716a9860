import { expect, test } from "vitest";
import { fits, generateShuffledSequence } from "./itemOrder.ts";

test.each([
  [3, 2, 2],
  [4, Number.POSITIVE_INFINITY, 100],
  [4, -1, 0],
])("%d items in %d passes: each pass has them all, in orders of its own", (count, loops, drawn) => {
  const sequence = generateShuffledSequence(count, loops);
  const passes = Array.from({ length: drawn }, (_, pass) => sequence.slice(pass * count, (pass + 1) * count));
  expect(sequence).toHaveLength(drawn * count);
  for (const pass of passes)
    expect(pass.toSorted()).toEqual(Array.from({ length: count }, (_, item) => item));
  if (drawn > 50) expect(new Set(passes.map(String)).size).toBeGreaterThan(10);
});

test("what another screen has drawn must name items that this one has", () => {
  expect([0, 2, 3, -1, 0.5].map((index) => fits({ index, sequence: null }, 3))).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
  expect([[0, 1], [1, 2], []].map((sequence) => fits({ index: null, sequence }, 2))).toEqual([
    true,
    false,
    true,
  ]);
});
