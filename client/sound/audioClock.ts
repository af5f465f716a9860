import { sharedAudioCtx } from "./graph/audioContext.ts";

/**
 * The audio clock counts what is computed, in steps, and all of that is heard later: on each device by another time.
 * So the instant at which something is heard is worked out from what the browser says of its output.
 */
const READINGS = 15;

/** What the page's clock was ahead of the audio that was heard just then, in ms: the last few times. */
let readings: number[] = [];

/** Firefox asks its device for the first reading, and waits for good where voices begin meanwhile. */
const readOnce = () => void sharedAudioCtx.outputLatency;

readOnce();
sharedAudioCtx.addEventListener("statechange", () => {
  readings = [];
  readOnce();
});

/** A busy device answers late now and then, so the middle of several answers counts. */
function ahead(): number {
  const { contextTime = 0, performanceTime = 0 } = sharedAudioCtx.getOutputTimestamp();
  // A context that has not been heard yet knows nothing of that.
  if (contextTime <= 0) return performance.now() - sharedAudioCtx.currentTime * 1000;
  readings = [...readings, performanceTime - contextTime * 1000].slice(-READINGS);
  return readings.toSorted((a, b) => a - b)[readings.length >> 1]!;
}

/** When to start a sound, in seconds of the audio clock, so that it is heard at an instant of the page's clock. */
export function audioTimeAt(instant: number): number {
  return Math.max(sharedAudioCtx.currentTime, (instant - ahead()) / 1000);
}

/** Ms from what is computed to what is heard. */
export function outputDelay(): number {
  return Math.max(0, sharedAudioCtx.currentTime * 1000 + ahead() - performance.now());
}
