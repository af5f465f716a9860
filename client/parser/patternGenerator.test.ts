/*
 * Checks step generators by the values they hand out, mostly through `take`, which builds a new
 * generator for each call so that no place in a pattern carries over. Scripted draws serve where
 * the exact values matter. `Math.random` serves where only a property must hold in whatever order
 * comes out.
 */
import { expect, test } from "vitest";
import type { CueValue, PatternValue } from "./ast.ts";
import { makePatternGenerator, type PatternSource } from "./patternGenerator.ts";

/** Numbers for a test to draw, over and over. */
function cycle(...numbers: number[]): () => number {
  // The count lives outside the returned function, so it goes on from call to call.
  let drawn = 0;
  return () => numbers[drawn++ % numbers.length] ?? 0;
}

/**
 * The default is made anew for each call, so draws begin at 0 again. With two steps, 0, 0.5 and
 * 0.99 pick the indices 0, 1 and 1, hence 1, 2, 2 for `Prand`.
 */
function take(count: number, pattern: PatternSource, random = cycle(0, 0.5, 0.99)): CueValue[] {
  const generator = makePatternGenerator(pattern, random);
  // Asking beyond the end gives null, so trailing nulls in an expected list prove that the pattern
  // stopped there.
  return Array.from({ length: count }, () => generator?.next() ?? null);
}

function pattern(name: PatternValue["name"], values: CueValue[], repeats = Infinity): PatternValue {
  return { type: "pattern", name, values, repeats };
}

/**
 * Drawn once, when the generator is built: 0 gives 10 for the first step, 0.5 gives 15 inside the
 * chord, and both stay for later passes.
 */
const hrand: CueValue = { type: "funcCall", name: "hrand", args: [10, 20] };

test.each<[string, PatternSource, CueValue[]]>([
  ["runs its repeats and ends", { name: "Pseq", values: [1, 2], repeats: 2 }, [1, 2, 1, 2, null, null]],
  ["goes on without end when no repeats are given", { values: [1, 2] }, [1, 2, 1, 2, 1]],
  ["takes 'inf' for endless", { args: ["a"], repeats: "inf" }, ["a", "a", "a"]],
  ["runs once when the repeats are no number", { values: [1, 2], repeats: "abc" }, [1, 2, null]],
  ["gives nothing for no repeats", { values: [1], repeats: 0 }, [null]],
  ["ends with a whole pass", { values: [1, 2], repeats: 1.5 }, [1, 2, 1, 2, null]],
  [
    "draws as many values as its passes hold",
    { name: "Prand", values: [1, 2], repeats: 1.5 },
    [1, 2, 2, null],
  ],
  ["gives the next name in order too", { name: "Pchoose", values: [1, 2] }, [1, 2, 1]],
  ["holds hrand, also in a chord", { values: [hrand, [hrand, 5]] }, [10, [15, 5], 10, [15, 5]]],
  [
    "takes one value of a pattern inside at each visit, and starts that one over when it has ended",
    { values: ["a", pattern("Pseq", [1, 2], 1)] },
    ["a", 1, "a", 2, "a", 1],
  ],
])("%s", (_, source, values) => {
  expect(take(values.length, source)).toEqual(values);
});

test("gives exactly six values for one pass over six, however they are drawn", () => {
  const values = [1, 2, 3, 4, 5, 6];
  for (const name of ["Prand", "Pxrand", "Pshuf", "Pseq"] as const) {
    // Two more than the six steps, to see that the end comes neither early nor late.
    const given = take(8, pattern(name, values, 1), Math.random);
    expect(
      given.map((value) => value === null),
      name,
    ).toEqual([...Array(6).fill(false), true, true]);
  }
});

test("Pxrand never repeats a step, unless all are alike", () => {
  const given = take(200, pattern("Pxrand", ["a", "b", "c"]), Math.random);
  // The first value is compared with undefined at index -1 and so never counts as a repetition.
  expect(given.filter((value, index) => value === given[index - 1])).toEqual([]);
  // No draw can differ here, so this passes only because the search for another step is limited.
  expect(take(3, pattern("Pxrand", ["a", "a"]))).toEqual(["a", "a", "a"]);
});

test("Pshuf plays every step once in each pass, in an order of its own", () => {
  const given = take(400, pattern("Pshuf", [1, 2, 3, 4]), Math.random);
  const passes = Array.from({ length: 100 }, (_, pass) => given.slice(pass * 4, pass * 4 + 4));
  expect(passes.filter((pass) => new Set(pass).size !== 4)).toEqual([]);
  // Sets compare arrays by identity, so the passes become strings first. Four steps have 24
  // orders, and a single shuffle kept for all passes would give just one.
  expect(new Set(passes.map(String)).size).toBeGreaterThan(10);
});

test("shows the step that sounds, and starts over when asked", () => {
  const generator = makePatternGenerator({ values: ["a", "b", "c"], repeats: 1 });
  // The index is 0 before the first step as well as on it; only the null value tells the two
  // apart.
  expect([generator?.lastValue, generator?.lastIndex]).toEqual([null, 0]);
  generator?.next();
  generator?.next();
  expect([generator?.lastValue, generator?.lastIndex]).toEqual(["b", 1]);
  generator?.reset();
  // A full pass of three after two steps were already taken: `reset` gives back the whole count,
  // not just the first place.
  expect([generator?.next(), generator?.next(), generator?.next(), generator?.next()]).toEqual([
    "a",
    "b",
    "c",
    null,
  ]);
  expect(makePatternGenerator({ values: [] })).toBeNull();
});
