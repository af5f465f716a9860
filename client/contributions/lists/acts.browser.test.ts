import { expect, test } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { redoAct, undoAct } from "./acts.ts";
import type { ListItem } from "./listItem.ts";
import { makeListStore } from "./listStore.ts";

openLineForTests();
const lists = [makeListStore("annotation"), makeListStore("audio_object")] as const;
const [notes, sounds] = lists;
const item = (id: string): ListItem => ({ id, scope: "shared", updatedAt: 0 });
const ids = () =>
  lists.map((list) =>
    list
      .items()
      .map(({ id }) => id)
      .join(""),
  );

test("a step takes back what was done last, in all lists that it has touched", async () => {
  project.currentProject = "hall";
  await reachMoment("opening");
  sounds.batch(() => sounds.put(item("a")));
  await Promise.resolve();
  notes.batch(() => notes.put(item("b")));
  await Promise.resolve();
  for (const list of lists) list.batch(() => list.put(item("c")));
  await Promise.resolve();

  const seen: string[][] = [];
  for (const step of [undoAct, undoAct, undoAct, redoAct, redoAct]) {
    step(lists);
    seen.push(ids());
  }
  expect(seen).toEqual([
    ["b", "a"],
    ["", "a"],
    ["", ""],
    ["", "a"],
    ["b", "a"],
  ]);
  sounds.batch(() => sounds.put(item("d")));
  redoAct(lists);
  expect(ids()).toEqual(["b", "ad"]);
  undoAct(lists);
  redoAct(lists);
  expect(ids()).toEqual(["b", "ad"]);
});
