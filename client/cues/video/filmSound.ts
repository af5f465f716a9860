import { isMuted, onMute } from "../../sound/mute.ts";
import { onPanic } from "../../sound/panic.ts";

/** The films that are meant to be heard. They are on no bus of the mixer, but silent with all else. */
const heard = new Set<HTMLVideoElement>();

/** Lets a film sound once its cue begins it, and for as long as its turn lasts. */
export function letSound(video: HTMLVideoElement, hasSound: boolean): void {
  if (hasSound) heard.add(video);
  else heard.delete(video);
  showSound(video);
}

/** Sets whether a film is heard now. To be called again after the browser has refused its sound. */
export function showSound(video: HTMLVideoElement): void {
  video.muted = isMuted() || !heard.has(video);
}

onMute(() => {
  for (const video of heard) showSound(video);
});
onPanic(() => {
  for (const video of heard) letSound(video, false);
});
