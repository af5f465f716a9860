import { expect, test } from "vitest";
import { PATTERNS } from "../patterns.ts";
import { makeRecallOrder } from "./recallOrder.ts";
import { expandSteps, placeAfter, readSequence } from "./sequenceRules.ts";

const recall = (content: string, from: "here" | "room", at: number, more = {}) => ({
  content,
  from,
  at,
  own: false,
  uids: ["pad"],
  ...more,
});

test.each([
  ["what this page did itself is a copy", [recall("A", "here", 0), recall("A", "room", 5)], ["pad", null]],
  ["so is what others were quicker to do", [recall("A", "room", 0), recall("A", "here", 5)], ["pad", null]],
  [
    "a loop comes back to the same preset each time",
    [recall("A", "here", 0), recall("A", "room", 5), recall("A", "here", 100), recall("A", "room", 105)],
    ["pad", null, "pad", null],
  ],
  [
    "performers' hands are never copies of each other",
    [
      recall("A", "here", 0, { own: true }),
      recall("B", "room", 5, { own: true }),
      recall("A", "room", 9, { own: true }),
    ],
    ["pad", "pad", "pad"],
  ],
  ["a word that was held up comes too late", [recall("A", "here", 10), recall("B", "room", 0)], ["pad", ""]],
  [
    "but still moves what nobody has moved since",
    [recall("A", "here", 10), recall("B", "room", 0, { uids: ["pad", "other"] })],
    ["pad", "other"],
  ],
  ["a second later nothing is a copy", [recall("A", "here", 0), recall("A", "room", 1000)], ["pad", "pad"]],
])("%s", (_, recalls, moved) => {
  const order = makeRecallOrder();
  expect(recalls.map((one) => order.admit(one)?.join() ?? null)).toEqual(moved);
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
  const found = placeAfter(ms, [{ dur: 1 }, { dur: 2 }], loop);
  expect(found && [found.loopCount, found.currentStep]).toEqual(place);
});
