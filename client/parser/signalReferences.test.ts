/*
 * Turns binding calls into live references and checks their parts, then what a combination reads
 * and how conditions are split. Values that stand for no reference must pass through untouched.
 */
import { expect, test } from "vitest";
import type { Combination, CueValue } from "./ast.ts";
import { bindingSources, maybeConvertLink, parseCondition } from "./signalReferences.ts";

const call = (name: string, ...args: CueValue[]): CueValue => ({ type: "funcCall", name, args });
/**
 * The bare reference without range, curve or default; rows add just the keys that their call
 * gives.
 */
const signal = { type: "signalRef", source: "a", channel: "t" };

// The first dot parts source from channel, so "pad.h1.x" is channel "h1.x" of "pad". In `map` the
// first pair of numbers is the input window and the second the output range; `follow` has the
// output range alone.
test.each<[CueValue, object]>([
  [call("follow", "a.t"), signal],
  [call("link", "pad.h1.x"), { ...signal, source: "pad", channel: "h1.x" }],
  [call("follow", "a.t", 120, 1, "exp2", 0.5), { ...signal, range: [120, 1], curve: "exp2", default: 0.5 }],
  [call("follow", "/pedal/1", 90, 2000), { type: "oscRef", address: "/pedal/1", range: [90, 2000] }],
  [call("map", "a.t", 0, 127, 1, 2, "log"), { ...signal, inRange: [0, 127], range: [1, 2], curve: "log" }],
  [
    call("mul", call("follow", "a.t"), call("add", 0.5, call("follow", "/x"))),
    {
      type: "combine",
      op: "mul",
      terms: [signal, { type: "combine", op: "add", terms: [0.5, { type: "oscRef", address: "/x" }] }],
    },
  ],
])("%j is a live value", (value, link) => {
  expect(maybeConvertLink(value)).toEqual(link);
});

test("leaves every other value as it is", () => {
  const others = [
    3,
    "a.t",
    [1],
    { a: 1 },
    call("rand", 0, 1),
    call("follow"),
    call("follow", "a"),
    call("mul", "b"),
  ];
  // Compares by identity, so even an equal copy would fail. "a" has no channel, and "b" is neither
  // a number nor a reference, which undoes the whole `mul`.
  expect(others.filter((value) => maybeConvertLink(value) !== value)).toEqual([]);
});

test("lists what a combination reads, at any depth", () => {
  // The calls must be converted first, as `bindingSources` walks the terms of a combination. The
  // number 2 drops out, and the order of reading stays.
  const value = maybeConvertLink(call("mul", call("follow", "a.t"), 2, call("add", call("follow", "/x"))));
  expect(bindingSources(value as Combination)).toEqual([signal, { type: "oscRef", address: "/x" }]);
});

// Without a comparison, `op` is null and the threshold 0. Spaces are allowed around the parts but
// not within the signal, which keeps ordinary sentences with a full stop from counting as
// conditions.
test.each([
  ["fader1.t>0.7", { signal: "fader1.t", op: ">", threshold: 0.7 }],
  [" a.b.c <= -.5 ", { signal: "a.b.c", op: "<=", threshold: -0.5 }],
  ["a.t==1", { signal: "a.t", op: "==", threshold: 1 }],
  ["a.t", { signal: "a.t", op: null, threshold: 0 }],
  ["fader1", null],
  ["a.t>b", null],
  ["some text. And more", null],
])("the condition %j", (text, condition) => {
  expect(parseCondition(text)).toEqual(condition);
});
