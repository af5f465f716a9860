import { expect, test } from "vitest";
import { joinLists } from "./joinLists.ts";

/** Items as "id time", such as "a5", with more that tells one copy from another. */
const list = (items: readonly string[] = []) =>
  new Map(items.map((text) => [text[0]!, { updatedAt: Number(text[1]), text }]));

test.each([
  { when: "a stale copy comes", held: ["a5", "b5"], theirs: ["a3"], changed: [], removed: [] },
  { when: "an item was changed", held: ["a5"], theirs: ["a6"], changed: ["a6"], removed: [] },
  { when: "both have gone on", held: ["a7", "b5", "c1"], theirs: ["a5", "b6", "d1"], changed: ["b6", "d1"] },
  { when: "an item was deleted there", held: ["a5", "b5"], theirs: ["b5"], gone: ["a5"], removed: ["a5"] },
  { when: "it was changed here since", held: ["a6"], gone: ["a5"] },
  { when: "it was changed there, and then deleted", held: ["a5"], gone: ["a6"], removed: ["a6"] },
  { when: "it was deleted here", bin: ["a5"], theirs: ["a5"] },
  { when: "it was changed there since", bin: ["a5"], theirs: ["a6"], changed: ["a6"] },
  { when: "both have deleted it", bin: ["a5"], gone: ["a5"] },
  { when: "it was made and deleted there", gone: ["a5"], removed: ["a5"] },
  {
    when: "a hand has changed the file alone",
    held: ["a5", "b5"],
    theirs: ["a5 edited", "b5"],
    changed: ["a5 edited"],
  },
])("when $when", ({ held, bin, theirs, gone, changed = [], removed = [] }) => {
  const joined = joinLists(
    { items: list(held), deleted: list(bin) },
    { items: list(theirs), deleted: list(gone) },
    (_, one, other) => one.text !== other.text,
  );
  const textsOf = (found: typeof joined.changed) => Array.from(found.values(), ({ text }) => text);
  expect(textsOf(joined.changed)).toEqual(changed);
  expect(textsOf(joined.removed)).toEqual(removed);
});
