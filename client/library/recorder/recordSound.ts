import type { Say } from "../../ui/dialogCard.ts";
import { showRecordingModal } from "./showRecordingModal.ts";
import { uploadRecordedAudio } from "./uploadRecordedAudio.ts";

/** Records a sound and stores it in the project, for a field that receives its path. */
export async function recordSound(fill: (path: string) => void, say: Say): Promise<void> {
  const result = await showRecordingModal();
  if (result) await uploadRecordedAudio(result, fill, say);
}
