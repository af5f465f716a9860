import { sharedAudioCtx } from "./graph/audioContext.ts";

/**
 * When to start a sound, in seconds of the audio clock, so that it is heard at an instant of the page's clock. The
 * clock itself counts what is computed, in steps, and what is heard comes later: on each device by another time.
 */
export function audioTimeAt(instant: number): number {
  const { contextTime = 0, performanceTime = 0 } = sharedAudioCtx.getOutputTimestamp();
  const { currentTime } = sharedAudioCtx;
  // A context that has not been heard yet knows nothing of that.
  const heard = contextTime > 0 ? contextTime : currentTime;
  const at = contextTime > 0 ? performanceTime : performance.now();
  return Math.max(currentTime, heard + (instant - at) / 1000);
}

/** Ms from what is computed to what is heard. */
export function outputDelay(): number {
  const { contextTime = 0 } = sharedAudioCtx.getOutputTimestamp();
  return contextTime > 0 ? (sharedAudioCtx.currentTime - contextTime) * 1000 : 0;
}
