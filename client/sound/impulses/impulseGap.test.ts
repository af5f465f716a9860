/*
 * Checks the shortest and longest gap that drawGap can give, by putting 0 and 1 in place of the
 * random number.
 */
import { expect, test } from "vitest";
import { drawGap } from "./impulseGap.ts";

test.each([
  [{ rate: 60, jitter: 0 }, [1, 1]],
  [{ rate: 30, jitter: 0.5 }, [1, 3]],
  [{ rate: 30, jitter: 1 }, [0.01, 4]],
  [{ rate: 30, jitter: -1 }, [2, 2]],
  [{ rate: 0, jitter: 1 }, [2, 2]],
  [{ rate: Number.NaN, jitter: 0 }, [2, 2]],
])("%o leaves gaps between %o seconds", ({ rate, jitter }, gaps) => {
  expect([0, 1].map((drawn) => drawGap(rate, jitter, () => drawn))).toEqual(gaps);
});
