import { onMessage } from "../../../core/room.ts";
import { showSavedDrawing } from "../../../projects/saved/scoreWatcher.ts";
import { onTakenUp } from "../../../projects/saved/takeUpSave.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { project } from "../../../state/project.ts";
import { onProject } from "../../../state/projectLife.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { editedNext, editNext } from "./editNext.ts";
import { LOST_EDITS, lostEditsOf } from "./savedEdits.ts";

/** Opens the drawing on the screen as it has been saved from here, and goes on with one of its elements. */
export async function reopenAt(key: string): Promise<void> {
  editNext(key);
  await showSavedDrawing();
  // The score brings a new page; one of its pages does not.
  await resume();
}

async function resume(): Promise<void> {
  const key = editedNext();
  if (!key) return;
  const { editElement } = await import("../dslInspector.ts");
  if (editElement(key)) editNext(null);
}

onProject("playable", async () => {
  await resume();
  // Another drawing may have come instead.
  editNext(null);
});

async function lookForLostEdits(): Promise<void> {
  const source = sourceOf(shownDrawing());
  const lost = source ? await lostEditsOf(source) : [];
  if (source && lost.length > 0) await (await import("./lostEdits.ts")).offerLostEdits(source, lost);
  else document.getElementById(LOST_EDITS)?.remove();
}

function look(): void {
  lookForLostEdits().catch((error) => console.warn("[inspector] What is lost would not be seen:", error));
}

onProject("playable", look);
onTakenUp(look);
// Somebody else has decided.
onMessage("project_data_refreshed", ({ project: where, source }) => {
  if (source === "lost_cues" && where === project.currentProject) look();
});
