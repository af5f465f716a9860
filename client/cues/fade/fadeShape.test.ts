/*
 * Checks the curve of each fade mode at chosen seconds, with linear easing so that the expected
 * shares can be worked out by hand.
 */
import { expect, test } from "vitest";
import { shapeOf } from "./fadeShape.ts";

const linear = (progress: number) => progress;

test.each<[mode: string, dur: number, hold: number, seen: Record<number, number>]>([
  ["in", 2, 0, { 0: 0, 0.5: 0.25, 2: 1 }],
  ["inout", 1, 9, { 0.5: 0.5, 1: 1, 1.5: 0.5, 2: 0 }],
  ["pulse", 1, 0.5, { 1: 1, 1.5: 1, 2: 0.5, 2.5: 0, 3: 0, 3.5: 0.5 }],
  ["pulseslow", 1, 0, { 1: 0.5, 2: 1, 3: 0.5, 4: 0 }],
  ["pulsefast", 2, 0, { 0.5: 0.5, 1: 1, 1.5: 0.5 }],
  ["strobe", 1, 0, { 0.04: 0, 0.06: 1, 0.14: 1, 0.16: 0, 0.24: 0, 0.26: 1 }],
  ["blink", 1, 9, { 0.4: 0, 0.6: 1, 1.4: 0, 1.6: 1 }],
])("%s of %d s", (mode, dur, hold, seen) => {
  const { seconds, isEndless, at } = shapeOf(mode, { dur, hold, ease: linear })!;
  // Endless modes wrap into the next round: a pulse of 1 s with a hold of 0.5 s has a 3 s round,
  // so 3.5 s reads like 0.5 s.
  const phaseAt = (time: number) => (isEndless ? (time / seconds) % 1 : time / seconds);
  const shares = Object.keys(seen).map((time) => [time, Math.round(at(phaseAt(Number(time))) * 100) / 100]);
  expect(Object.fromEntries(shares)).toEqual(seen);
});
