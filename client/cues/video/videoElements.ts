import { GESTURES } from "../../sound/graph/audioContext.ts";
import { letSound } from "./filmSound.ts";

/**
 * On iPads, a film may sound that begins within a second of a touch, and later ones are refused. But an element that
 * was loaded within a touch may sound for good, whatever it plays. So each touch makes some ready for later.
 */
const READY = 6;

const ready: HTMLVideoElement[] = [];

function makeReady(): void {
  while (ready.length < READY) ready.push(document.createElement("video"));
  for (const video of ready) video.load();
}

/** One that may sound, if there has been a touch. */
export function takeVideo(): HTMLVideoElement {
  return ready.shift() ?? document.createElement("video");
}

/** Frees its decoder, of which devices have few, and leaves nothing of its film. */
export function returnVideo(video: HTMLVideoElement): void {
  letSound(video, false);
  video.pause();
  video.remove();
  for (const animation of video.getAnimations()) animation.cancel();
  for (const name of video.getAttributeNames()) video.removeAttribute(name);
  video.volume = 1;
  video.load();
  if (ready.length < READY) ready.push(video);
}

for (const gesture of GESTURES) document.addEventListener(gesture, makeReady, { capture: true });
