/*
 * Wishes are tried in order, and the first one that matches decides, whether it names the part
 * alone or the whole file; empty wishes are skipped.
 */
import { expect, test } from "vitest";
import { findPartFile } from "./partNames.ts";

const files = ["score.svg", "score-violin_1.svg", "score Cello.svg"];

test.each<[(string | null | undefined)[], string | undefined]>([
  [["Violin 1"], "score-violin_1.svg"],
  [[null, "cello"], "score Cello.svg"],
  [["flute", "Cello"], "score Cello.svg"],
  [["score-violin_1.svg"], "score-violin_1.svg"],
  [["Anna", undefined, ""], undefined],
])("%j finds %s", (wishes, file) => {
  expect(findPartFile(files, wishes)).toBe(file);
});
