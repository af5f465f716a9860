import { showNotice } from "../ui/noticeBar.ts";
import { wakeAudio } from "./graph/audioContext.ts";

/** The notice would come again with every sound. */
let isExplained = false;

/** Answers false, and tells the performer why, when the browser does not let a sound begin. */
export async function wakeFor(sound: string): Promise<boolean> {
  if (await wakeAudio()) return true;
  console.warn(`[audio] ${sound} is not played: the browser waits for somebody to touch this page`);
  if (!isExplained) showNotice("Touch this page once: before that, the browser lets it make no sound.");
  isExplained = true;
  return false;
}
