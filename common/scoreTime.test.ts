import { expect, test } from "vitest";
import { positionAt, scoreTimeAt } from "./scoreTime.ts";

const forward = { scoreWidth: 40_000, duration: 600_000 };

test.each([
  ["forward", forward, 1500, 100],
  ["reversed", { ...forward, reversed: true }, 1500, 39_900],
])("a moment of a %s score has one place", (_, span, ms, x) => {
  expect(positionAt(ms, span)).toBeCloseTo(x);
  expect(scoreTimeAt(x, span)).toBeCloseTo(ms);
});

test.each([
  ["no width", { scoreWidth: 0, duration: 1000 }, 5],
  ["no duration", { scoreWidth: 100, duration: 0 }, 5],
  ["no position", forward, Number.NaN],
])("with %s there is no answer", (_, span, value) => {
  expect(scoreTimeAt(value, span)).toBeUndefined();
  expect(positionAt(value, span)).toBeUndefined();
});
