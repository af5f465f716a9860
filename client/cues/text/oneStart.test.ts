import { expect, test } from "vitest";
import { makeStarts } from "./oneStart.ts";

// S is a start of this screen and R one of the room, each 400 ms after the last, or 1000 ms where a blank stands.
test.each([
  ["SR", "S"],
  ["RS", "R"],
  ["SRR", "SR"],
  ["RSS", "R"],
  ["SSR", "SS"],
  ["S R", "SR"],
  ["R S", "RS"],
])("of %s, %s are starts", (heard, expected) => {
  let time = 0;
  const isNewStart = makeStarts(() => time);
  const starts = [...heard].filter((by) => {
    time += by === " " ? 1000 : 400;
    return by !== " " && isNewStart("a", by === "S" ? "this screen" : "the room");
  });
  expect(starts.join("")).toBe(expected);
});
