import { expect, test } from "vitest";
import { wrapLines } from "./wrapLines.ts";

test.each([
  ["as many words as fit", 8, ["as many", "words as", "fit"]],
  ["  a unbreakable word ", 6, ["a", "unbreakable", "word"]],
  ["one\n\n two  three", 20, ["one", "", "two three"]],
])("%j within %d", (text, width, lines) => {
  expect(wrapLines(text, width, (line) => line.length)).toEqual(lines);
});
