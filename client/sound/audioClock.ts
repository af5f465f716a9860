import { sharedAudioCtx } from "./graph/audioContext.ts";

/**
 * The audio clock counts what is computed, in steps, and all of that is heard later: on each device by another time.
 * So the instant at which something is heard is worked out from what the browser says of its output.
 */
const READINGS = 15;
/** What lasts for minutes has time for more of them. Firefox answers by the last step that it has computed. */
const MOST_READINGS = 60;

/** What the page's clock was ahead of the audio that was heard just then, in ms: the last few times. */
let readings: number[] = [];

/**
 * With the first reading Firefox asks the device, and both wait for each other for good where that wants sound just then.
 * So it is left alone while it begins, and asked right after it has got some.
 */
const ASKS_DEVICE = navigator.userAgent.includes("Firefox");
const BEGINNING_MS = 500;

let isReadable = !ASKS_DEVICE;

/**
 * What has been heard lies in the past, but for a buffer that some browsers name as they hand it over. Where it does not,
 * the browser's two clocks don't belong together, and it is not asked again: WebKit on Linux lets one run twice as fast.
 */
const MOST_AHEAD_MS = 100;
/** The longest delay that counts, in ms: no headphones are later. */
const MOST_DELAY_MS = 3000;

let isTrusted = true;

function forgetReadings(): void {
  readings = [];
  if (!ASKS_DEVICE) return;
  isReadable = false;
  clearTimeout(beginning);
  if (sharedAudioCtx.state === "running") beginning = setTimeout(readFirst, BEGINNING_MS);
}

let beginning: ReturnType<typeof setTimeout> | undefined;

function readFirst(before = sharedAudioCtx.currentTime): void {
  if (sharedAudioCtx.currentTime === before) beginning = setTimeout(readFirst, 1, before);
  // Firefox remembers its device's answer.
  else isReadable = sharedAudioCtx.outputLatency >= 0;
}

forgetReadings();
sharedAudioCtx.addEventListener("statechange", forgetReadings);

/** A busy device answers late now and then, so the middle of several answers counts. */
function ahead(count = READINGS): number {
  const isAsked = isReadable && isTrusted;
  const { contextTime = 0, performanceTime = 0 } = isAsked ? sharedAudioCtx.getOutputTimestamp() : {};
  const now = performance.now();
  const computed = now - sharedAudioCtx.currentTime * 1000;
  // A context that has not been heard yet knows nothing of that.
  if (!isReadable || (isTrusted && contextTime <= 0)) return computed;
  const heard = performanceTime - contextTime * 1000;
  if (isTrusted && (performanceTime - now >= MOST_AHEAD_MS || heard - computed >= MOST_DELAY_MS)) {
    isTrusted = false;
    readings = [];
  }
  readings = [...readings, isTrusted ? heard : computed].slice(-MOST_READINGS);
  const latest = readings.slice(-count).sort((a, b) => a - b);
  return latest[latest.length >> 1]!;
}

/** What is heard at an instant of the page's clock, in seconds of the audio clock. The more often asked, the more exact. */
export const audioClockAt = (instant: number): number => (instant - ahead(MOST_READINGS)) / 1000;

/** When to start a sound, in seconds of the audio clock, so that it is heard at an instant of the page's clock. */
export const audioTimeAt = (instant: number): number =>
  Math.max(sharedAudioCtx.currentTime, (instant - ahead()) / 1000);

/** Ms from what is computed to what is heard. */
export function outputDelay(): number {
  return Math.max(0, sharedAudioCtx.currentTime * 1000 + ahead() - performance.now());
}
