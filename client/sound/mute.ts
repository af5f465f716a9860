import { makeListeners } from "../core/listeners.ts";
import { publish } from "../core/pageGlobals.ts";
import { onMessage } from "../core/room.ts";
import { tellSwitched } from "../ui/switches.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";

const muting = makeListeners("[AUDIO] Something is not muted with the page:");

/** Called when the page is muted, or heard again, by what sounds beside its audio graph. */
export const onMute = muting.add;

/**
 * A muted page's audio clock stands still: whatever sounds keeps its place, and goes on from there. Cues that fire
 * meanwhile begin as the mute ends, unless the playhead has left them.
 */
export function setVelmoraMute(isMuted: boolean, source: "local" | "remote" = "local"): void {
  sharedAudioCtx.isMuted = Boolean(isMuted);
  tellSwitched();
  muting.tell();
  const change = sharedAudioCtx.isMuted ? sharedAudioCtx.suspend() : sharedAudioCtx.resume();
  change.catch((error) => console.warn("[AUDIO] setVelmoraMute failed:", error));
  console.log(`[AUDIO] mute=${sharedAudioCtx.isMuted} (${source}) ctx.state=${sharedAudioCtx.state}`);
}

export const isMuted = (): boolean => sharedAudioCtx.isMuted;

export const toggleMute = (): void => setVelmoraMute(!isMuted());

/** Shows on the button whether the page is muted: a loudspeaker, or a silent one. */
export function showMute(button: HTMLElement): void {
  button.dataset["muted"] = String(isMuted());
  for (const [icon, isShown] of [
    [".mute-icon-on", !isMuted()],
    [".mute-icon-off", isMuted()],
  ] as const) {
    button.querySelector<SVGElement>(icon)?.style.setProperty("display", isShown ? "" : "none");
  }
}

onMessage("set_mute", ({ muted, requestedBy = "(unknown)" }) => {
  console.log(`[socket] set_mute=${muted} (requested by ${requestedBy})`);
  setVelmoraMute(muted, "remote");
});
publish({ setVelmoraMute, isVelmoraMuted: isMuted });
