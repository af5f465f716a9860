import { publish } from "../../core/pageGlobals.ts";
import { withSoftStops } from "./softStops.ts";

declare global {
  /** Begun before the program was there. */
  var earlyAudio: AudioContext | undefined;
}

/** The one audio context of the page: its clock times everything that sounds. */
export const sharedAudioCtx = withSoftStops(globalThis.earlyAudio ?? new AudioContext());

/** Milliseconds in which a context wakes that is allowed to. */
const WAKING_MS = 500;

/** True when a sound can begin at once. What is muted begins as well, and is heard from where it stands then. */
export function isAudioAwake(): boolean {
  return isRunning() || sharedAudioCtx.isMuted;
}

/**
 * Answers false while the browser waits for somebody to touch the page. Sounds are given up then: all that the
 * playhead has met would begin together at the first touch.
 */
export async function wakeAudio(): Promise<boolean> {
  const patience = new Promise((resolve) => setTimeout(resolve, WAKING_MS));
  // A device may have no sound to give just now.
  await Promise.race([sharedAudioCtx.resume().catch(() => {}), patience]);
  return isAudioAwake();
}

/** The touches and keys by which a browser knows that somebody wants to hear the page. */
export const GESTURES = ["pointerup", "click", "touchstart", "touchend", "keydown"] as const;

const isRunning = (): boolean => sharedAudioCtx.state === "running";

/** Wakes the audio at any touch: a call may take the sound at any time, and some browsers give it back only then. */
async function unlockAudioContext(): Promise<void> {
  if (isAudioAwake()) return;
  await sharedAudioCtx.resume().catch(() => {});
  playOneSample();
  if (isRunning()) console.log("[audio] AudioContext unlocked");
}

/** Some phones let nothing be heard before a sound has begun within a gesture. */
function playOneSample(): void {
  const { sampleRate } = sharedAudioCtx;
  const source = new AudioBufferSourceNode(sharedAudioCtx, {
    buffer: new AudioBuffer({ length: 1, sampleRate }),
  });
  source.connect(sharedAudioCtx.destination);
  source.start();
}

let isKeptAwake = false;

/** Browsers slow down hidden pages, but none that plays: this plays silence. */
function startSilentKeepalive(): void {
  if (isKeptAwake || !isRunning()) return;
  try {
    const tone = new OscillatorNode(sharedAudioCtx);
    tone.connect(new GainNode(sharedAudioCtx, { gain: 0 })).connect(sharedAudioCtx.destination);
    tone.start();
    isKeptAwake = true;
    console.log("[audio] Silent keepalive started - tab will stay active when minimized");
  } catch (error) {
    console.warn("[audio] Failed to start keepalive:", error);
  }
}

for (const gesture of GESTURES) document.addEventListener(gesture, unlockAudioContext);
document.addEventListener("click", startSilentKeepalive, { once: true });
sharedAudioCtx.addEventListener("statechange", startSilentKeepalive);
startSilentKeepalive();
publish({ sharedAudioCtx });
