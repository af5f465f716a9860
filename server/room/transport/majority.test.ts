import { expect, test } from "vitest";
import { majority } from "./majority.ts";

test.each([
  [null, [], null],
  [null, ["Tide"], "Tide"],
  ["Tide", ["Tide", "Reef"], "Tide"],
  ["Tide", ["Reef", "Tide", "Reef"], "Reef"],
  ["Tide", ["Reef", "Moon"], "Reef"],
  ["Tide", [], "Tide"],
])("with %s at present, %j gives %s", (present, votes, winner) => {
  expect(majority<string | null>(present, votes)).toBe(winner);
});
