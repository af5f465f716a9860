import { makeListeners } from "../../core/listeners.ts";
import { sharedAudioCtx } from "./audioContext.ts";

/**
 * For a call, a lock or another app, phones and tablets take the sound away, and an audio clock stands still. Many give
 * it back only to a page that asks.
 */

/** Asks whenever it may help, until the context is closed: the page is seen again, or the context says something new. */
export function askForReturn(audio: AudioContext, ask: () => void): void {
  const closed = new AbortController();
  const { signal } = closed;
  const look = () => {
    if (audio.state === "closed") closed.abort();
    else if (audio.state !== "running") ask();
  };
  audio.addEventListener("statechange", look, { signal });
  document.addEventListener("visibilitychange", look, { signal });
  addEventListener("pageshow", look, { signal });
}

/** For a context that only listens. */
export function resumeByItself(audio: AudioContext): void {
  askForReturn(audio, () => void audio.resume().catch(() => {}));
}

const leaves = makeListeners("[audio] What goes silent was not told:");
const returns = makeListeners<[seconds: number]>("[audio] What can be heard again does not go on:");

/** Called when this page's sound is taken away, by the device or by its performer, who has muted it. */
export const onSoundTaken = leaves.add;

/** Called when the page may sound, the first time as well, with the seconds for which it could not. */
export const onSoundBack = returns.add;

/** When the sound was taken away, in ms of the page's clock; null while the page may sound. */
let takenAt: number | null = sharedAudioCtx.state === "running" ? null : 0;

sharedAudioCtx.addEventListener("statechange", () => {
  if (sharedAudioCtx.state !== "running") {
    // A panic only takes a moment.
    if (takenAt !== null || (sharedAudioCtx.isHeld && !sharedAudioCtx.isMuted)) return;
    takenAt = performance.now();
    leaves.tell();
  } else if (takenAt !== null) {
    const seconds = (performance.now() - takenAt) / 1000;
    takenAt = null;
    returns.tell(seconds);
  }
});
