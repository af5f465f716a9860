/*
 * Checks how a run follows another page's: whether a gap calls for nothing, a jump or a shift,
 * where a place has moved to after some time, and how two looks give a pace. Many cases sit at a
 * threshold or at the seam where phase 1 meets 0, since plain subtraction goes wrong there.
 */
import { expect, test } from "vitest";
import { correct, type Place, paceBetween, placeAfter } from "./placeRules.ts";

test.each<[what: string, own: Place, leading: Place, correction: string]>([
  ["near, across the end of the round", { phase: 0.98 }, { phase: 0.02 }, "none"],
  ["at the threshold", { phase: 0.5 }, { phase: 0.55 }, "none"],
  ["too far", { phase: 0.5 }, { phase: 0.56 }, "jump to 0.56"],
  ["one frame behind", { phase: 0.5 }, { phase: 0.508, pace: 0.5 }, "shift by 16 ms"],
  ["ahead, across the end of the round", { phase: 0.01 }, { phase: 0.99, pace: 0.5 }, "shift by -40 ms"],
  ["behind, turning backwards", { phase: 0.51 }, { phase: 0.5, pace: -0.5 }, "shift by 20 ms"],
  ["as near as clocks agree", { phase: 0.5 }, { phase: 0.5005, pace: 0.5 }, "none"],
  ["near, but of a slow round", { phase: 0.5 }, { phase: 0.52, pace: 0.01 }, "jump to 0.52"],
  ["in another round", { phase: 0.5, round: 3 }, { phase: 0.5, round: 4 }, "jump to 0.5"],
  [
    "on another way there",
    { phase: 0.5, round: 3, direction: 1 },
    { phase: 0.5, round: 5, direction: 1 },
    "jump to 0.5",
  ],
  [
    "as far, but on the way back",
    { phase: 0.5, direction: 1 },
    { phase: 0.5, pace: 0.5, direction: -1 },
    "jump to 0.5",
  ],
  [
    "at the other end of the same way",
    { phase: 0.99, direction: 1 },
    { phase: 0.01, direction: 1 },
    "jump to 0.01",
  ],
  ["about to begin the leader's round", { phase: 0.99, round: 3 }, { phase: 0.01, round: 4 }, "none"],
  ["near, while the leader rests", { phase: 0.5 }, { phase: 0.52, pace: 0 }, "none"],
  [
    "about to turn as the leader has",
    { phase: 0.99, direction: 1 },
    { phase: 0.01, pace: 0.5, direction: -1 },
    "none",
  ],
])("%s", (_, own, leading, expected) => {
  const correction = correct(own, leading);
  const seen = {
    none: () => "none",
    // The lookup by type does not narrow the union for the compiler, hence the `in` checks.
    jump: () => `jump to ${"to" in correction && correction.to.phase}`,
    shift: () => `shift by ${"seconds" in correction && Math.round(correction.seconds * 1000)} ms`,
  };
  expect(seen[correction.type]()).toBe(expected);
});

test.each<[what: string, place: Place, phase: number | undefined]>([
  ["goes on", { phase: 0.25, pace: 0.5 }, 0.5],
  ["goes round", { phase: 0.75, pace: 0.75 }, 0.125],
  ["goes round backwards", { phase: 0.25, pace: -0.75 }, 0.875],
  ["has turned meanwhile", { phase: 0.75, pace: 0.75, direction: 1 }, undefined],
  ["is of a page that does not say how fast", { phase: 0.75 }, 0.75],
])("half a second later, a run that %s", (_, place, phase) => {
  // These inputs are exact in binary, so toBe suffices: 0.25 - 0.375 = -0.125, and taking off
  // floor -1 leaves 0.875. A run with a direction gives null instead of wrapping.
  expect(placeAfter(place, 0.5)?.phase).toBe(phase);
});

test("a run's pace is told from two looks, also across the end of its round", () => {
  expect([paceBetween(0.25, 0.5, 0.5), paceBetween(0.9, 0.1, 2), paceBetween(undefined, 0.5, 1)]).toEqual([
    0.5,
    expect.closeTo(0.1),
    undefined,
  ]);
});
