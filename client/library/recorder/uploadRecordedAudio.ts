import { reasonOf } from "../../core/askServer.ts";
import { holdPage } from "../../state/heldPage.ts";
import { project } from "../../state/project.ts";
import type { Say } from "../../ui/dialogCard.ts";
import { isStored, sendAudioFile } from "../sendAudioFile.ts";
import { keepTake } from "./looseTakes.ts";
import type { RecordingResult } from "./showRecordingModal.ts";
import { takeFileName } from "./takeFileName.ts";

/**
 * Stores a take in the project's folder of sounds, and answers its path there. While it cannot be stored the take is
 * kept, and this goes on; null when the performer has given it up.
 */
export async function uploadRecordedAudio(
  { blob, mimeType, targetDirectory, metadata }: RecordingResult,
  fill: (path: string) => void,
  say: Say,
): Promise<string | null> {
  const take = new File([blob], takeFileName(metadata.filename, mimeType, new Date()), { type: mimeType });
  // Another project may be open by the time that it is sent again.
  const name = project.currentProject ?? "";
  const store = async () => {
    if (!name) throw new Error("No project loaded");
    const answer = await sendAudioFile(name, take, { folder: targetDirectory, takesFreeName: true });
    if (!isStored(answer) || !answer.path) throw new Error(answer.error || "Upload failed");
    return answer.path;
  };
  for (;;) {
    say("Uploading recording...");
    const release = holdPage();
    try {
      const path = await store();
      fill(path);
      say(`✓ Recorded: ${path}`, "good");
      console.log(`[recording] Uploaded to: ${path}`, metadata);
      return path;
    } catch (error) {
      console.error("[recording] Upload failed:", error);
      say(`✗ Upload failed: ${reasonOf(error)}`, "bad");
      if (!(await keepTake(take, reasonOf(error)))) return null;
    } finally {
      release();
    }
  }
}
