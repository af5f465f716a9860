import { project } from "../../state/project.ts";
import type { Say } from "../../ui/dialogCard.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { showRecordingModal } from "./showRecordingModal.ts";
import { uploadRecordedAudio } from "./uploadRecordedAudio.ts";

/** Records a sound and stores it in the project, for a field that receives its path. */
export async function recordSound(fill: (path: string) => void, say: Say): Promise<void> {
  const result = await showRecordingModal();
  if (result) await uploadRecordedAudio(result, fill, say);
}

/** Records a sound that is there for everything that takes one. */
export async function recordIntoProject(): Promise<void> {
  if (!project.currentProject) return showNotice("Open a project first: its sounds are kept with it.");
  await recordSound(
    () => {},
    (text) => showNotice(text),
  );
}
