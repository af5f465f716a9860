import { expect, test } from "vitest";
import { seededRandom } from "../../../common/seededRandom.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { expandPattern, patternIsInfinite } from "./pagePattern.ts";

function patternOf(text: string) {
  const cue = parseCueToAST(`page(${text})`);
  if (cue?.type !== "cuePage" || !cue.pattern) throw new Error(text);
  return cue.pattern;
}

/** The pages of one pass, each with its seconds. */
function pass(text: string, seed = 7): string {
  const items = expandPattern(patternOf(text), seededRandom(seed));
  return items.map(({ page, dur }) => (dur === null ? page : `${page}:${dur}`)).join(" ");
}

test.each([
  ["a", "a"],
  ["3", "3"],
  ["Pseq([a:2, b:3, c:0], 2)", "a:2 b:3 c a:2 b:3 c"],
  ["Pscale(a, b)", ""],
])("page(%s) shows %s", (text, pages) => {
  expect(pass(text)).toBe(pages);
});

test.each([
  [
    "one shuffle, repeated",
    "Pshuf([a, b, c, d, e, f], 2)",
    (first: string, second: string) => first === second,
  ],
  [
    "a shuffle each time",
    "Pxrand([a, b, c, d, e, f], 2)",
    (first: string, second: string) => first !== second,
  ],
])("%s", (_, text, holds) => {
  const pages = pass(text).split(" ");
  const [first, second] = [pages.slice(0, 6), pages.slice(6)];
  expect([first, second].map((half) => half.toSorted().join(""))).toEqual(["abcdef", "abcdef"]);
  expect(holds(first.join(""), second.join(""))).toBe(true);
});

test("what is drawn inside a sequence stays while that repeats; the same seed draws the same", () => {
  expect(pass("Pseq([Pchoose(a, b, c)], 3)")).toMatch(/^(\w) \1 \1$/);
  const draws = Array.from({ length: 20 }, (_, seed) => pass("Prand([a, b, c], 8)", seed));
  expect(draws).toEqual(Array.from({ length: 20 }, (_, seed) => pass("Prand([a, b, c], 8)", seed)));
  expect(new Set(draws).size).toBeGreaterThan(15);
  expect(pass("Prand([a, b, c], 8)", 0)).toBe(pass("Prand([a, b, c], 8)", 1));
});

test("a pattern goes on for ever when any part of it does", () => {
  expect(
    ["Pseq(a, b, 2)", "Pseq([a, Pxrand([b], inf)], 2)"].map((text) => patternIsInfinite(patternOf(text))),
  ).toEqual([false, true]);
});
