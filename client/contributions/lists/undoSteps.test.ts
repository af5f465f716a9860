import { expect, test } from "vitest";
import type { ListItem } from "./listItem.ts";
import { takeBack } from "./undoSteps.ts";

interface Note extends ListItem {
  readonly text: string;
  readonly x?: number;
}
const note = (text: string, x?: number, updatedAt = 1): Note => ({
  id: "note",
  scope: "shared",
  updatedAt,
  text,
  ...(x !== undefined && { x }),
});

test.each<[string, { before: Note | null; after: Note | null; now: Note | null; becomes?: Note | null }]>([
  [
    "a move",
    { before: note("a", 1), after: note("a", 5, 2), now: note("a", 5, 2), becomes: note("a", 1, 2) },
  ],
  [
    "a move of what somebody has written on since",
    { before: note("a", 1), after: note("a", 5, 2), now: note("b", 5, 3), becomes: note("b", 1, 3) },
  ],
  ["a move of what somebody has moved on", { before: note("a", 1), after: note("a", 5), now: note("a", 7) }],
  [
    "a field that was not there",
    { before: note("a"), after: note("a", 5), now: note("a", 5), becomes: note("a") },
  ],
  ["a new note", { before: null, after: note("a"), now: note("a"), becomes: null }],
  ["a deletion", { before: note("a"), after: null, now: null, becomes: note("a") }],
  ["a move of what somebody has deleted", { before: note("a", 1), after: note("a", 5), now: null }],
])("takes back %s", (_, { before, after, now, becomes }) => {
  expect(takeBack({ before, after }, now)).toEqual(becomes);
});
