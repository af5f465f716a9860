/*
 * Checks how the items held on a device are squared with the server's record, and what the server
 * is told in return. Plain objects go through the pure functions, with no server or storage
 * involved. The first test walks one name through the ways in which the two sides can differ; the
 * others cover the message of changes, the precedence among launchers and the reading of a file.
 */
import { expect, test } from "vitest";
import type { ControlItem } from "./controlItem.ts";
import { indexItems } from "./indexItems.ts";
import { readItems } from "./readItems.ts";
import { changesOf, itemsOfRecord, mergeItems } from "./serverItems.ts";

const item = (kind: string, name: string, data: unknown, more = {}): ControlItem => ({
  id: `${kind}-${name}-${data}`,
  kind,
  name,
  data,
  createdAt: 1,
  updatedAt: 1,
  ...more,
});

test.each([
  ["what nobody has changed here is as on the server", { here: "old", there: "new" }, "new", false],
  ["what was changed here holds", { here: "new", there: "old", changed: true }, "new", true],
  ["what the server has never heard of is kept, and told", { here: "own" }, "own", true],
  ["what was removed elsewhere goes", { here: "old", removed: true }, undefined, false],
  [
    "what was changed here after others had removed it comes back",
    { here: "new", removed: true, changed: true },
    "new",
    true,
  ],
  ["what was removed here stays away", { there: "old", changed: true }, undefined, true],
])(
  "%s",
  (_, {
    here,
    there,
    removed,
    changed,
  }: { here?: string; there?: string; removed?: boolean; changed?: boolean }, data, isUnsent) => {
    const record = {
      presets: there ? { calm: there } : {},
      removed: { presets: removed ? ["calm"] : [] },
    };
    // The pad's preset bears the same name but another kind. Keys join kind and name, so whatever
    // befalls `o2pPreset:calm` must leave `preset:calm` as it was.
    const local = [item("preset", "calm", "a pad's"), ...(here ? [item("o2pPreset", "calm", here)] : [])];
    const unsent = new Map(changed ? [["o2pPreset:calm", 1]] : []);
    const merged = mergeItems(
      record,
      itemsOfRecord(record, (kind) => kind),
      local,
      unsent,
    );
    const byKind = (kind: string) => merged.items.filter((one) => one.kind === kind).map((one) => one.data);
    expect(byKind("o2pPreset")).toEqual(data ? [data] : []);
    expect(byKind("preset")).toEqual(["a pad's"]);
    expect(merged.unsent.has("o2pPreset:calm")).toBe(isUnsent);
  },
);

test("the server is told of what has changed, by any name, and of nothing else", () => {
  const items = [
    item("o2pPreset", "__proto__", "odd"),
    item("o2pPreset", "a:b", "changed"),
    item("o2pPreset", "c", "same"),
  ];
  // Only the kind's prefix is cut off, so the colon in `a:b` stays in the name. `gone` has no item
  // any more and is told as null; `c` is not among the keys and is left out.
  const changes = changesOf(["o2pPreset:__proto__", "o2pPreset:a:b", "o2pSequence:gone"], items);
  // Compared as text, because `__proto__` must come out as a key of the map's own, where an
  // ordinary assignment would have set the prototype.
  expect(JSON.stringify(changes)).toContain(
    '{"presets":{"__proto__":"odd","a:b":"changed"},"sequences":{"gone":null},"launchers":{}',
  );
});

test("a performer's own come before the composition's, and both before what nobody has changed", () => {
  // Launchers are found by their uid, not by name, so the empty name plays no part.
  const launcher = (data: string) => item("o2pLauncher", "", data, { uid: "wind" });
  const index = (...lists: ControlItem[][]) => {
    const [untouched = [], items = [], userItems = []] = lists;
    return indexItems({ untouched, items, userItems }).get("o2pLauncher")?.get("wind");
  };
  expect(index([launcher("empty")])?.data).toBe("empty");
  expect(index([launcher("empty")], [launcher("first"), launcher("later")])?.data).toBe("later");
  expect(index([], [launcher("theirs")], [launcher("own")])).toMatchObject({
    data: "own",
    _isUserLocal: true,
  });
});

test("of a file only items are read, each with an id of its own", () => {
  const file = [
    { id: "a", kind: "preset", name: "x" },
    { id: "a", kind: "preset", name: "y" },
    { kind: 7 },
    "rubbish",
    null,
    { kind: "scene" },
  ];
  // The second `a` is a duplicate and gets a made id, as does the scene that has none. A missing
  // name does not disqualify an item, but a kind that is no string does.
  const read = readItems(file, (kind) => `new ${kind}`);
  expect(read.map(({ id, kind, name }) => [id, kind, name])).toEqual([
    ["a", "preset", "x"],
    ["new preset", "preset", "y"],
    ["new scene", "scene", undefined],
  ]);
});
