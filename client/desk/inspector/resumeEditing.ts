import { tabStorage } from "../../core/storage.ts";
import { showSavedDrawing } from "../../projects/open/scoreWatcher.ts";
import { onCuesTakenUp } from "../../projects/open/takeUpCueTexts.ts";
import { onProject } from "../../state/projectLife.ts";
import { hasSavedCues } from "./savedCues.ts";

/** The element whose cue is edited next, once the drawing that holds it has been opened. */
const KEY = "velmora_editNext";

/** Opens the drawing on the screen as it has been saved from here, and goes on with one of its elements. */
export async function reopenAt(id: string): Promise<void> {
  tabStorage.set(KEY, id);
  await showSavedDrawing();
  // The score brings a new page; one of its pages does not.
  await resume();
}

async function resume(): Promise<void> {
  const id = tabStorage.get(KEY);
  if (!id) return;
  const { editElement } = await import("./dslInspector.ts");
  if (editElement(id)) tabStorage.set(KEY, null);
}

onProject("playable", async () => {
  await resume();
  // Another drawing may have come instead.
  tabStorage.set(KEY, null);
});

async function lookForLostCues(): Promise<void> {
  if (hasSavedCues()) (await import("./lostCues.ts")).tellLostCues();
}

onProject("playable", lookForLostCues);
onCuesTakenUp(() => void lookForLostCues());
