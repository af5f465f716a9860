/*
 * Checks recall order, the unrolling of nested sequences, pattern points and the place a sequence
 * has reached after a given time, with moments passed in as plain numbers.
 */
import { expect, test } from "vitest";
import { PATTERNS } from "../patterns.ts";
import { makeRecallOrder } from "./recallOrder.ts";
import { expandSteps, placeAfter, readSequence } from "./sequenceRules.ts";

test("a recall that was held up on its way moves only what nobody has moved since", () => {
  const { admit } = makeRecallOrder();
  // At 0 `pad` is refused, since it last moved at 10, while `other` has no earlier moment and
  // passes.
  expect([admit(["pad"], 10), admit(["pad", "other"], 0), admit(["pad"], 20)]).toEqual([
    ["pad"],
    ["other"],
    ["pad"],
  ]);
});

test("a nested sequence plays in its place, and none enters itself", () => {
  const kept: Record<string, unknown> = {
    inner: { steps: ["C", { preset: "D", dur: 3 }, "seq:outer"], defaultDur: 2 },
    outer: ["A", "seq:inner", 7, { dur: 1 }, null],
  };
  const find = (name: string) => readSequence(kept[name]);
  const steps = expandSteps(find("outer")!.steps, find).map(({ preset, dur }) => [preset, dur]);
  expect(steps.slice(0, 3)).toEqual([
    ["A", undefined],
    ["C", 2],
    ["D", 3],
  ]);
  // Unrolled, the list is A, C, D, A, seq:inner, 7, 7. The starting steps carry no name, so outer
  // is entered once more through inner, where seq:inner stays a plain step.
  expect(steps.at(-1)).toEqual(["7", undefined]);
  expect(steps.length).toBeLessThan(10);
  expect(readSequence({ steps: "A" })).toBeNull();
});

test("patterns stay on the pad, and a seed leads the same way again", () => {
  const { Grid, Circle, RandomWalk } = PATTERNS;
  expect(Grid.points({ cols: 3, rows: 2 }).slice(0, 4)).toEqual([
    { x: 0.1, y: 0.1 },
    { x: 0.5, y: 0.1 },
    { x: 0.9, y: 0.1 },
    { x: 0.1, y: 0.9 },
  ]);
  expect(Grid.points({ cols: 1, rows: 1 })).toEqual([{ x: 0.5, y: 0.5 }]);
  expect(Circle.points({})[0]).toEqual({ x: 0.5, y: 0.95 });
  expect(RandomWalk.points({ seed: 3 })).toEqual(RandomWalk.points({ seed: 3 }));
  // Both axes go into one list, so each bound below covers x and y.
  const walk = RandomWalk.points({ steps: 500, stepSize: 0.3 }).flatMap(({ x, y }) => [x, y]);
  expect(Math.min(...walk)).toBeGreaterThanOrEqual(0.05);
  expect(Math.max(...walk)).toBeLessThanOrEqual(0.95);
});

test.each([
  [0, 1, [0, 0]],
  [1500, 1, [0, 1]],
  [3000, 1, null],
  [3000, 2, [1, 0]],
  [3_600_050, Number.POSITIVE_INFINITY, [1200, 0]],
])("%d ms after it began, a sequence that plays %d times is at %j", (ms, loop, place) => {
  // One pass takes 1000 + 2000 ms, so 3,600,050 ms is 1200 passes and 50 ms of the first step.
  const found = placeAfter(ms, [{ dur: 1 }, { dur: 2 }], loop);
  expect(found && [found.loopCount, found.currentStep]).toEqual(place);
});
