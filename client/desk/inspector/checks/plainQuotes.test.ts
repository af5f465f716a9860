/*
 * Pins that curly quotes around strings turn straight, while apostrophes before a letter and curly
 * quotes inside straight ones stay.
 */
import { expect, test } from "vitest";
import { plainQuotes } from "./plainQuotes.ts";

test.each([
  ["text(cycle:[‘it’s late’, ‘hold’], dur:3)", "text(cycle:['it’s late', 'hold'], dur:3)"],
  ["text(pick:[„Mond“, “moon”])", 'text(pick:["Mond", "moon"])'],
  ["text(pick:['“moon”', \"it’s ‘far’\"])", "text(pick:['“moon”', \"it’s ‘far’\"])"],
])("a tablet's %s becomes %s", (typed, plain) => {
  expect(plainQuotes(typed)).toBe(plain);
});
