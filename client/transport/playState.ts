import { UNSEEN_MS } from "../../common/scoreEvent.ts";
import { restartFrameTime, startFrames } from "../core/frame.ts";
import { makeListeners } from "../core/listeners.ts";
import { publish } from "../core/pageGlobals.ts";
import { announce } from "../core/windowEvents.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { tellSwitched } from "../ui/switches.ts";
import { acquireWakeLock, releaseWakeLock } from "./wakeLock.ts";

/** Who started or stopped this page's transport. */
export type PlayCause = "performer" | "room" | "pause cue" | "seek" | "project";

const changes = makeListeners<[playing: boolean, cause: PlayCause]>("[transport] A listener failed:");

/** Called each time this page starts or stops, for clocks, bars and the like. */
export const onPlayState = changes.add;

let followedAt = Number.NEGATIVE_INFINITY;

/** Others have just started or stopped this page: a press on the button would undo what it wants. */
export const hasJustFollowed = (): boolean => performance.now() - followedAt < UNSEEN_MS;

/** Starts or stops this page alone; nothing is told to the room. Answers whether that changed anything. */
export function setPlaying(playing: boolean, cause: PlayCause): boolean {
  if (transport.isPlaying === playing) return false;
  transport.isPlaying = playing;
  followedAt = cause === "room" ? performance.now() : Number.NEGATIVE_INFINITY;
  if (playing) {
    restartFrameTime();
    startFrames();
    void acquireWakeLock();
  } else {
    releaseWakeLock();
  }
  togglePlayButton();
  tellSwitched();
  announce(playing ? "velmora:play" : "velmora:stop");
  changes.tell(playing, cause);
  return true;
}

/** The score itself holds the transport, as by a pause cue, or lets go of it. */
export function setMusicalPause(isHeld: boolean): void {
  transport.isMusicalPause = isHeld;
}

/** Shows what a press of the play button would do. Scripts read it off the name of the sign's file. */
export function togglePlayButton(): void {
  const holder = document.getElementById("play-icon");
  if (!holder) {
    console.error("[ERROR] Play icon element not found.");
    return;
  }
  const name = transport.isPlaying ? "pause" : "play";
  holder.innerHTML = `<svg width="26" height="26" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><use href="#sign-${name}" data-sign="assets/icons/${name}.svg#i"></use></svg>`;
}

publish({ togglePlayButton });
