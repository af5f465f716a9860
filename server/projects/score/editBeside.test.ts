import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { editBeside } from "./editBeside.ts";

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "velmora-edit-"));
});
afterAll(() => rmSync(folder, { recursive: true }));

function group(svg: string, elementIds: readonly string[]) {
  const path = join(folder, "score.svg");
  writeFileSync(path, svg);
  return editBeside({
    name: "group-elements",
    body: { elementIds, groupId: "all" },
    file: "score.svg",
    path,
  });
}

test("the clock runs on while a hundred elements of a large score are grouped", async () => {
  const notes = Array.from(
    { length: 50_000 },
    (_, at) => `<path id="n${at}" d="M${at},0 C 12,45 78,10 11,12"/>`,
  );
  let last = performance.now();
  const began = last;
  let longest = 0;
  let isDone = false;
  const edited = group(
    `<svg>${notes.join("")}</svg>`,
    notes.slice(0, 100).map((_, at) => `n${at}`),
  ).finally(() => {
    isDone = true;
  });
  while (!isDone) {
    await setImmediate();
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  const grouped = ['<svg><g id="all">', ...notes.slice(0, 100), "</g>"].join("\n");
  expect(Buffer.from((await edited).bytes ?? []).toString()).toBe(
    `${grouped}${notes.slice(100).join("")}</svg>`,
  );
  expect(longest).toBeLessThan((last - began) / 2);
});

test("what cannot be done is refused with its reason, and the next edit is made", async () => {
  await expect(group(`<svg><g id="a"/></svg>`, ["a", "b"])).rejects.toEqual(
    new RefusedEdit('Element id="b" not found in score.svg', 404),
  );
  expect((await group(`<svg><g id="a"/><g id="b"/></svg>`, ["a", "b"])).done).toMatch("grouped [a, b]");
});
