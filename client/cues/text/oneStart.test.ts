import { expect, test } from "vitest";
import { makeStarts } from "./oneStart.ts";

// S is a start of this screen and R one of the room, in the order in which it meets them, with the second each is for.
test.each([
  ["S0 R0.1", "S0"],
  ["R0 S0.1", "R0"],
  ["S0 R0.1 R0.4", "S0 R0.4"],
  ["R0 S0.1 S0.4", "R0"],
  ["S0 S0.4", "S0 S0.4"],
  ["S0 R1", "S0 R1"],
  ["R0 S1", "R0 S1"],
  // A bar is looped, and the network has held up what another screen said of the first time.
  ["S0 S2 R0 S4", "S0 S2 S4"],
  // The server has been started anew, and its clock with it.
  ["R3600 S5 R5.1", "R3600 S5"],
])("of %s, %s are starts", (heard, expected) => {
  const isNewStart = makeStarts();
  const starts = heard
    .split(" ")
    .filter((start) =>
      isNewStart("a", start.startsWith("S") ? "this screen" : "the room", 1000 * Number(start.slice(1))),
    );
  expect(starts.join(" ")).toBe(expected);
});
