import { expect, test } from "vitest";
import { type GateState, lookAtGate, type Span } from "./gateRules.ts";

const acts = (span: Partial<Span>, places: readonly number[], look = {}) => {
  let known: GateState | undefined;
  return places.map((playhead) => {
    const { state, act } = lookAtGate(
      known,
      { start: 1000, length: 400, fade: 0, ...span },
      { playhead, isReversed: false, hasLanded: false, mayStart: true, ...look },
    );
    known = state;
    return act;
  });
};
const no = undefined;

test.each<[string, Partial<Span>, number[], (string | undefined)[], object?]>([
  ["plays from its start to its end", {}, [990, 1000, 1390, 1401], [no, "start", no, "stop"]],
  ["is silent at its end", { fade: 100 }, [990, 1010, 1310, 1401], [no, "start", "fade", "stop"]],
  [
    "plays backwards",
    { fade: 100 },
    [1500, 1399, 1090, 999],
    [no, "start", "fade", "stop"],
    { isReversed: true },
  ],
  // What a hand has begun meanwhile ends with it.
  ["keeps quiet where the playhead is found in it", {}, [1200, 1300, 1500], [no, no, "stop"]],
  [
    "plays from its first edge, where the playhead has landed",
    {},
    [1000, 1000, 1001],
    [no, no, "start"],
    { hasLanded: true },
  ],
  [
    "keeps quiet where nothing may start",
    {},
    [900, 1200, 1300, 1500, 1600],
    [no, no, no, "stop", no],
    { mayStart: false },
  ],
])("a note %s", (_, span, places, expected, look) => {
  expect(acts(span, places, look)).toEqual(expected);
});
