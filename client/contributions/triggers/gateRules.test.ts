import { expect, test } from "vitest";
import { type GateState, lookAtGate } from "./gateRules.ts";

const acts = (places: readonly number[], { fade = 0, mayStart = true }) => {
  let known: GateState | undefined;
  return places.map((playhead) => {
    const edges = { leading: 1000 - playhead, trailing: 1400 - playhead };
    const { state, act } = lookAtGate(known, edges, { fade, mayStart });
    known = state;
    return act;
  });
};
const no = undefined;

test.each<[string, number[], (string | undefined)[], object]>([
  ["plays from its start to its end", [990, 1000, 1390, 1401], [no, "start", no, "stop"], {}],
  ["is silent at its end", [990, 1010, 1310, 1401], [no, "start", "fade", "stop"], { fade: 100 }],
  // What a hand has begun meanwhile ends with it.
  ["keeps quiet where the playhead is found in it", [1200, 1300, 1500], [no, no, "stop"], {}],
  [
    "keeps quiet where nothing may start",
    [900, 1200, 1300, 1500, 1600],
    [no, no, no, "stop", no],
    { mayStart: false },
  ],
])("a note %s", (_, places, expected, more) => {
  expect(acts(places, more)).toEqual(expected);
});
