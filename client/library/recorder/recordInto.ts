import type { Say } from "../../ui/dialogCard.ts";
import { showRecordingModal } from "./showRecordingModal.ts";
import { uploadRecordedAudio } from "./uploadRecordedAudio.ts";

/** Records a sound for a field, which receives its path. Null when there is none. */
export async function recordInto(source: { value: string }, say: Say): Promise<string | null> {
  const result = await showRecordingModal();
  return result && uploadRecordedAudio(result, source, say);
}
