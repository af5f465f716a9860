/*
 * Pins down the order in which a pool hands out its files, and how a speed changes its sign from
 * hit to hit for each uid apart.
 */
import { expect, test } from "vitest";
import { nextBidirectionalSpeed } from "./nextBidirectionalSpeed.ts";
import { type AudioPoolState, selectFromPool } from "./selectFromPool.ts";

test.each([
  ["sequential", "abcabc"],
  // Its first pass keeps the order, and each further one is shuffled.
  ["shuffle", "abcbca"],
  ["rand", "aaaaaa"],
])("a pool that plays %s gives %s", (mode, given) => {
  // Each draw moves the cursor of this one object, which is back at 0 after the third hit.
  const pool: AudioPoolState = { files: ["a", "b", "c"], mode, cursor: 0 };
  const hits = Array.from({ length: 6 }, () => selectFromPool(pool, () => 0));
  expect(hits.join("")).toBe(given);
  expect(selectFromPool({ ...pool, files: [] })).toBeNull();
});

test("each uid goes there and back on its own", () => {
  expect([1, 1, 1].map((speed) => nextBidirectionalSpeed("a", speed))).toEqual([1, -1, 1]);
  expect(nextBidirectionalSpeed("b", 2)).toBe(2);
});
