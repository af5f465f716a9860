import { showSavedDrawing } from "../../../projects/open/scoreWatcher.ts";
import { onTakenUp } from "../../../projects/open/takeUpSave.ts";
import { onProject } from "../../../state/projectLife.ts";
import { editedNext, editNext } from "./editNext.ts";
import { hasSavedCues } from "./savedCues.ts";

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

async function lookForLostCues(): Promise<void> {
  if (hasSavedCues()) (await import("./lostCues.ts")).tellLostCues();
}

onProject("playable", lookForLostCues);
onTakenUp(() => void lookForLostCues());
