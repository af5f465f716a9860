/*
 * Samples the ease of a planned pass once a second and compares the shares of the path done by
 * then.
 */
import { expect, test } from "vitest";
import { type PassOptions, planPass } from "./passPlan.ts";

const linear = (share: number) => share;
const square = (share: number) => share * share;

/** How much of the way is done after each second. */
function steps(options: Partial<PassOptions>): number[] {
  const plan = planPass({ at: [0.5], durs: [2, 4], eases: [linear], start: 0, pass: 0, ...options });
  return Array.from({ length: plan.seconds + 1 }, (_, second) =>
    Number(plan.ease(second / plan.seconds).toFixed(3)),
  );
}

// With start:0.75 the 4-second stretch is halved: 2 seconds from 0.75 to 1, 2 for the first half
// of the path, and 2 from 0.5 back to 0.75.
test.each<[what: string, options: Partial<PassOptions>, expected: number[]]>([
  ["each stretch takes its seconds", {}, [0, 0.25, 0.5, 0.625, 0.75, 0.875, 1]],
  ["the list goes on in the next pass", { durs: [2, 4, 1], pass: 1 }, [0, 0.5, 0.75, 1]],
  ["where a pass begins, its first stretch is cut", { start: 0.75 }, [0, 0.125, 0.25, 0.5, 0.75, 0.875, 1]],
  ["each stretch has its ease", { durs: [2], eases: [linear, square] }, [0, 0.25, 0.5, 0.625, 1]],
])("%s", (_, options, expected) => {
  expect(steps(options)).toEqual(expected);
});
