import { expect, test } from "vitest";
import { readSavedList, writeSavedList } from "./savedList.ts";

const read = (text: string) => readSavedList(Buffer.from(text));

async function write(list: unknown[]) {
  const saved = await read(JSON.stringify({ items: list }));
  let text = "";
  for await (const piece of writeSavedList(saved?.items.values() ?? [], 7)) text += piece;
  return text;
}

const awkward = [
  { id: "a", text: 'brackets ]}, "quotes" and \\ \u2028 in text', points: [[1, 2], [], {}] },
  { id: "__proto__", text: "漢字 🎻", items: [{ id: "inner" }] },
];

test("a list is written as it always was, indented for reading", async () => {
  const large = Array.from({ length: 300 }, (_, at) => ({ id: `${at}`, ink: "é".repeat(at * 10) }));
  const larger = [{ id: "a", ink: "é".repeat(200_000) }, ...large];
  for (const items of [awkward, [], large, larger]) {
    expect(await write(items)).toBe(JSON.stringify({ version: 1, savedAt: 7, items }, null, 2));
  }
});

test("an item too large to be indented in passing is the same when it is read again", async () => {
  const items = [{ id: "a", ink: Array.from({ length: 100_000 }, (_, at) => [at, "é"]) }, { id: "b" }];
  expect(JSON.parse(await write(items))).toEqual({ version: 1, savedAt: 7, items });
});

test("indented, compact and hand-made files hold the same items", async () => {
  for (const space of [undefined, 2, "\t"]) {
    const list = await read(JSON.stringify({ items: awkward, removed: ["x"], version: 1 }, null, space));
    expect([...(list?.items.values() ?? [])].map((item) => JSON.parse(String(item.text)))).toEqual(awkward);
    expect(list?.rest.get("removed")).toEqual(["x"]);
  }
});

test("what is held already is taken as it is; changed, new and missing items are found among it", async () => {
  const item = (id: string, n = 0) => ({ id, n });
  const held = await read(JSON.stringify({ items: ["a", "b", "c", "d", "e"].map((id) => item(id)) }));
  const posted = [item("a"), item("c", 1), item("new"), item("d"), item("e")];
  const list = await readSavedList(Buffer.from(JSON.stringify({ items: posted })), held?.items);
  const found = [...(list?.items.values() ?? [])];
  expect(found.map(({ text }) => JSON.parse(String(text)))).toEqual(posted);
  expect(found.filter((one) => one === held?.items.get(one.id)).map(({ id }) => id)).toEqual(["a", "d", "e"]);
});

test("of two items with one id the later wins in the earlier one's place, and one without id is left out", async () => {
  const list = await read('{"items": [{"id":"a","n":1}, {"id":"b"}, {"n":3}, 4, {"id":"a","n":2}]}');
  expect([...(list?.items.values() ?? [])].map((item) => String(item.text))).toEqual([
    '{"id":"a","n":2}',
    '{"id":"b"}',
  ]);
  expect(list?.count).toBe(5);
});

test.each([
  '{"items":[{"id":"a"}',
  '{"items":[{"id":"a"},]}',
  '{"items":[{"id":"a}]}',
  '{"items":[1 2]}',
  "",
])("half a file is an error: %s", (text) => expect(read(text)).rejects.toThrow(SyntaxError));

test.each(["[]", "null", '{"items":{}}', '["items",[]]'])("%s holds no list", async (text) =>
  expect(await read(text)).toBeNull(),
);

test("only the outermost items count", async () => {
  expect((await read('{"a":{"items":[{"id":"a"}]}}'))?.items.size).toBe(0);
});
