/*
 * Checks how a value picked on the score is merged into the first element parameter of a cue.
 */
import { expect, test } from "vitest";
import { elementParametersAt, withValue } from "./elementParameters.ts";

// In the first row `isThere` knows neither buoy, so the list empties and `east` stands without
// brackets.
test.each([
  ["trans(to:[buoy1, buoy2], dur:2)", "east", "trans(to:east, dur:2)"],
  ["trans(to:[buoy1, 'my isle', scatter(2)])", "east", "trans(to:['my isle', scatter(2), east])"],
  ["trans(dur:2)", "[4, 5]", "trans(dur:2, to:[[4, 5]])"],
  ["trans(to:[[1, 2], buoy1])", "[4, 5]", "trans(to:[[1, 2], [4, 5]])"],
  ["o2p(path:river)", "lane", "o2p(path:lane)"],
])("in %s, a press on %s writes %s", (cue, value, expected) => {
  const [parameter] = elementParametersAt(cue, 0);
  expect(withValue({ text: cue, caret: 0 }, parameter!, value, (name) => name === "my isle")).toBe(expected);
});
