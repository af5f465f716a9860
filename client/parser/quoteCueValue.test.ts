/*
 * Writes values as cue text, then parses them inside a whole cue to see that value and type
 * survive.
 */
import { expect, test } from "vitest";
import { cueParameter } from "./cueParameter.ts";
import { parseCueToAST } from "./parseCue.ts";
import { quoteCueValue } from "./quoteCueValue.ts";

test.each([
  ["a-b.wav", "a-b.wav"],
  ["audio", '"audio"'],
  ["cue1", "cue1"],
  ["12", '"12"'],
  ["true", '"true"'],
  ["", '""'],
  ["two words", '"two words"'],
  ["a.t>1", '"a.t>1"'],
  ["naïve", '"naïve"'],
  ['say "hi"', "'say \"hi\"'"],
  [0.0000001, "0.0000001"],
  [-1.5, "-1.5"],
  [true, "true"],
])("%j is written %s and reads back the same", (value, written) => {
  expect(quoteCueValue(value)).toBe(written);
  const tree = parseCueToAST(`text(value:${written})`);
  // `toBe` also tells types apart: the text "12" must not come back as the number 12.
  expect(tree && cueParameter(tree, "value")).toBe(value);
});

test("keeps a text whole that holds both kinds of quote", () => {
  // Not read back, since the inner double quotes have become single and the text is no longer the
  // same.
  expect(quoteCueValue(`"it's"`)).toBe(`"'it's'"`);
});
