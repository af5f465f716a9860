/*
 * Presses the edit bar's own buttons in a page with a score, and looks at what is left in the
 * annotations and whether the bar is hidden. The bar is built once for all tests, while the
 * project's name and the three items are set anew before each.
 */
import { beforeEach, expect, test } from "vitest";
import { openLineForTests } from "../core/openLineForTests.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { project } from "../state/project.ts";
import { reachMoment } from "../state/projectLife.ts";
import { annotations, type Marker, type Stroke, type TextNote } from "./annotations.ts";
import { initEditBar } from "./editBar.ts";
import { setEditMode } from "./editMode.ts";
import { chooseGroup } from "./ink/chosenGroups.ts";
import { openMarkerEditor } from "./markers/markerEditor.ts";
import { select } from "./selection.ts";

openLineForTests();
await openScore("");
initEditBar();
const at = { scope: "shared", createdAt: 0, updatedAt: 0, anchor: { mode: "scroll" }, text: "" } as const;
const note: TextNote = { ...at, id: "note", kind: "text", placement: { space: "score", x: 10, y: 10 } };
const marker: Marker = { ...at, id: "marker", kind: "marker", placement: { space: "score", x: 10, y: 0 } };
const points = [{ x: 10, y: 10, p: 0.5 }];
const ink: Stroke = {
  ...at,
  id: "ink",
  kind: "stroke",
  placement: { space: "score" },
  stroke: { points, color: "#ff0000", width: 3, opacity: 1, groupId: "word" },
};
/**
 * Found only after initEditBar has put the bar into the page.
 */
const bar = document.getElementById("edit-bar")!;
/**
 * Matched by its beginning, as the title goes on with the key after the name.
 */
const press = (name: string) => bar.querySelector<HTMLButtonElement>(`[title^="${name}"]`)!.click();
const left = () => annotations.items().map(({ id }) => id);

/**
 * Counts up so that no two tests share a project name: "hall 1", then "hall 2".
 */
let visit = 0;
beforeEach(async () => {
  project.currentProject = `hall ${++visit}`;
  await reachMoment("opening");
  for (const item of [note, marker, ink]) annotations.put(item);
  setEditMode(true);
});

// Delete takes both the chosen ink and the selection, so this holds only if choosing one kind lets
// go of the other. Both orders are tried, and the undo between them has to bring the ink back for
// the second.
test("what was chosen last is deleted alone, ink or notes, and comes back", () => {
  select("note");
  chooseGroup("word");
  press("Delete");
  expect(left()).toEqual(["note", "marker"]);
  press("Undo");
  chooseGroup("word");
  select("note");
  press("Delete");
  expect(left()).toEqual(["marker", "ink"]);
});

test("the bar makes way for an editor, and is back when nothing came of it", () => {
  openMarkerEditor(marker, { clientX: 0, clientY: 0 });
  expect(bar.hidden).toBe(true);
  document.querySelector<HTMLElement>("#vlm-marker-editor-active .cancel-btn")!.click();
  expect(bar.hidden).toBe(false);
  // No ink is in the hand here, so leaving the edit mode is enough to hide the bar.
  setEditMode(false);
  expect(bar.hidden).toBe(true);
});
