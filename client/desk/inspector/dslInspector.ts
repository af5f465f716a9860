import { cueEditor } from "../../state/cueEditor.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import { elementsAt } from "./choosing/elementsAt.ts";
import { findByKey } from "./choosing/writtenElements.ts";
import { closeSidebar, editCues, takeKeys, turnSidebarFrom } from "./cueSidebar.ts";
import { tellDrafts } from "./saving/tellDrafts.ts";
import { takeTool } from "./scoreTool.ts";
import { shownDrawing } from "./shownDrawing.ts";

/** The editor of cues: a press on the score chooses the element whose cue text is shown. */
export function toggleDslInspector(): void {
  if (cueEditor.tool === "cues") takeTool(null, null);
  else takeTool("cues", { hint: "Press an element to edit its cue", press: choose, end: layDown });
}

function layDown(): void {
  closeSidebar();
  tellDrafts();
}

/** Goes on with an element of the drawing on the screen. Answers whether it is there. */
export function editElement(key: string): boolean {
  const drawing = shownDrawing();
  const element = drawing && findByKey(drawing, key);
  if (!drawing || !element) {
    closeSidebar();
    return false;
  }
  if (cueEditor.tool !== "cues") toggleDslInspector();
  editCues([element], drawing);
  return true;
}

/** What the last press could mean, and which of it was shown. */
let last: { readonly elements: readonly Element[]; readonly index: number } | null = null;

/** Another press at the same place means what lies below. */
function choose(place: PointerPlace): void {
  const drawing = shownDrawing();
  if (!drawing) return;
  const elements = elementsAt(place, drawing);
  const isSame =
    last?.elements.length === elements.length && elements.every((each, at) => each === last?.elements[at]);
  const index = isSame && last ? (last.index + 1) % elements.length : 0;
  last = { elements, index };
  turnSidebarFrom(place);
  editCues(elements, drawing, index);
  takeKeys();
}
