import { afterEach, expect, test, vi } from "vitest";
import type { CueValue, PatternValue } from "../../parser/ast.ts";
import { resetFragmentCursors, resolveFolderIndex } from "./fragmentIndex.ts";

afterEach(() => {
  resetFragmentCursors();
  vi.restoreAllMocks();
});

const pattern = (name: PatternValue["name"], values: CueValue[], repeats = Infinity): PatternValue => ({
  type: "pattern",
  name,
  values,
  repeats,
});
const call = (...args: CueValue[]): CueValue => ({ type: "funcCall", name: "rand", args });

test.each<[string, CueValue | undefined, number, number]>([
  ["the first file without an index", undefined, 0, 0],
  ["past the last file it begins anew", 5, 0, 2],
  ["-1 is the last", -1, 0, 2],
  ["halves go up", 2.5, 0, 0],
  ["a word is no index", "two", 0, 0],
  ["a draw includes both ends", call(0, 7), 0.999, 1],
  ["a draw written backwards", call(2, 1), 0, 1],
  ["a draw among all files", call(), 0.999, 2],
  ["a random pattern", pattern("Prand", [0, 1, 2]), 0.999, 2],
  ["a pattern without numbers", pattern("Pseq", ["a"]), 0, 0],
])("%s", (_, index, random, file) => {
  expect(resolveFolderIndex(index, 3, "gestures", () => random)).toBe(file);
});

test("placeholders that say the same step through one list", () => {
  const steps = (values: number[], folder: string) => resolveFolderIndex(pattern("Pseq", values), 3, folder);
  expect([1, 2, 3, 4].map(() => steps([0, 1, 2], "gestures"))).toEqual([0, 1, 2, 0]);
  expect([steps([2, 1], "gestures"), steps([0, 1, 2], "loops"), steps([0, 1, 2], "gestures")]).toEqual([
    2, 0, 1,
  ]);
});

test("a repeat count written where an index was meant is pointed out", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(resolveFolderIndex(pattern("Prand", [0, 1], 2), 3, "gestures", () => 0.999)).toBe(1);
  expect(warn).toHaveBeenCalledWith(
    "[use] Prand(…, 2) — a trailing number is a repeat count, not an index. Write Prand(0,1,2,inf) to select from all of them.",
  );
});
