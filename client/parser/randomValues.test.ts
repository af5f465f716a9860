/*
 * Feeds scripted draws to the random forms, so that each result can be worked out by hand, and
 * then sorts values into those that need a draw and those that do not. A form may be a call, a
 * range node or quoted text.
 */
import { expect, test } from "vitest";
import type { CueValue } from "./ast.ts";
import { evalMaybeRandom, isRandomised } from "./randomValues.ts";

const call = (name: string, ...args: CueValue[]): CueValue => ({ type: "funcCall", name, args });

// `birand` draws twice, first the size and then the sign: 0.5 between 2 and 4 gives 3, and a
// second draw below 0.5 makes it -3. `irand(1, 6)` rounds 5.995 down to 5, so its upper end never
// comes.
test.each<[CueValue, number[], CueValue]>([
  [call("rand", 0.5, 2), [0.5], 1.25],
  [call("rand", "1", null), [0.25], 0.75],
  [call("irand", 1, 6), [0.999], 5],
  [call("birand", 2, 4), [0.5, 0.1], -3],
  [call("birand", 2, 4), [0.5, 0.9], 3],
  [call("hrand", 215, 225), [0.5], 220],
  [call("rand", [1, "2", "x"]), [0.5], 2],
  [call("rnd", ["a", "x"]), [0.6], "x"],
  [call("rand", []), [0.5], null],
  [call("rand", 1, 2, 3), [0.5], null],
  [call("rand", "a", 2), [0.5], null],
  [call("follow", "a.t"), [0.5], null],
  [{ type: "irand", min: 0, max: 10 }, [0.55], 5],
  ["'rand(0.5, 2)'", [0.5], 1.25],
  ["birand(0.3)", [0.7, 0.2], -0.3],
  ["'rand (1,2)'", [0.5], "'rand (1,2)'"],
  ["rand(1-2)", [0.5], "rand(1-2)"],
  [7, [0.5], 7],
  [[call("rand", 0, 1)], [0.5], [call("rand", 0, 1)]],
])("%j drawn with %j gives %j", (value, draws, drawn) => {
  // Copied because `shift` empties the list, while the row of the table should stay as written.
  const numbers = [...draws];
  const result = evalMaybeRandom(value, () => numbers.shift() ?? 0);
  if (typeof drawn === "number") expect(result).toBeCloseTo(drawn);
  else expect(result).toEqual(drawn);
});

test("tells values that differ from client to client", () => {
  const random = [
    call("rnd", 1),
    call("in", call("rand", 0, 1)),
    " 'hrand (1,2)",
    [1, ["irand(1,2)"]],
    { type: "birand", min: 0, max: 1 },
    { type: "pattern", name: "Pshuf", values: [1, 2] },
    { type: "pattern", name: "Pseq", values: [1, call("rand", 0, 1)] },
    { type: "Pseq", list: [{ type: "Prand", list: [] }], repeats: 1 },
  ];
  // "random" has no bracket after the name, and the arguments of a `synthConfig` are not searched,
  // so its `rand` does not count.
  const steady = [
    undefined,
    null,
    5,
    "random",
    [1, "a"],
    call("in", 1),
    { type: "pattern", name: "Pseq", values: [1, 2] },
    { type: "synthConfig", args: { freq: call("rand", 0, 1) } },
  ];
  // Filtering for the wrong answers makes a failure show the very values that were misjudged.
  expect(random.filter((value) => !isRandomised(value))).toEqual([]);
  expect(steady.filter(isRandomised)).toEqual([]);
});
