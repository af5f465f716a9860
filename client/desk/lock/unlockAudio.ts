import { isAudioAwake, wakeAudio } from "../../sound/graph/audioContext.ts";

/**
 * Lets sound be heard, from within a performer's touch. Some tablets need more than the touch: they play for whoever
 * may use the microphone. Nothing is recorded.
 */
export async function forceUnlockAudioContext(): Promise<boolean> {
  if (isAudioAwake() || (await wakeAudio())) return true;
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    for (const track of stream.getTracks()) track.stop();
  } catch (error) {
    console.warn("[ScreenLock] No microphone:", error);
  }
  return wakeAudio();
}
