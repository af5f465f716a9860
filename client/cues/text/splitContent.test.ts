/*
 * Runs splitContent over two tables of text, unit and expected items, one with wrapping and one
 * without.
 */
import { expect, test } from "vitest";
import { splitContent } from "./splitContent.ts";

/**
 * `3:` stays a plain text because seconds count only with something behind the colon. The last
 * emoji falls into two items, since char cuts by code point.
 */
const CASES: [text: string, unit: string, items: string[]][] = [
  ["", "line", []],
  ["a;b\r\nc", "line", ["a", "b", "c"]],
  ["one\n   \ntwo", "anything", ["one", "", "two"]],
  ["1:fast;5.5:slow;3:", "line", ["fast (1)", "slow (5.5)", "3:"]],
  [" 2:hello\n4:world  again ", "word", ["hello (2)", "world (4)", "again"]],
  ["hé 👋🏽", "char", ["h", "é", "👋", "🏽"]],
  ["5:first \r\n\r\n  \n second;\n  line \n\n\n", "stanza", ["first (5)", "second;|line"]],
];

const WRITTEN: typeof CASES = [
  ["  a  b \n \n c", "line", ["  a  b ", " c"]],
  ["  2:  a", "line", ["  a (2)"]],
  ["  a\r\n    b\r\n\r\n3:c\n  d\n ", "group", ["  a|    b", "c|  d (3)"]],
];

test.each([
  ...CASES.map((one) => [...one, true] as const),
  ...WRITTEN.map((one) => [...one, false] as const),
])("%j by %s is %j, wrapped: %s", (text, unit, items, wrap) => {
  // Text and seconds are folded into one string, so that `5.5:slow` has to come out as `slow
  // (5.5)`.
  const shown = splitContent(text, unit, { wrap }).map(
    ({ text: item, dur }) => item.replaceAll("\n", "|") + (dur === null ? "" : ` (${dur})`),
  );
  expect(shown).toEqual(items);
});
