import { publish } from "../core/pageGlobals.ts";
import { onMessage } from "../core/room.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";

/**
 * A muted page's audio clock stands still: whatever sounds keeps its place, and goes on from there. Cues that fire
 * meanwhile begin as the mute ends, unless the playhead has left them.
 */
const button = document.getElementById("mute-button");

export function setVelmoraMute(isMuted: boolean, source: "local" | "remote" = "local"): void {
  sharedAudioCtx.isMuted = Boolean(isMuted);
  showMute();
  const change = sharedAudioCtx.isMuted ? sharedAudioCtx.suspend() : sharedAudioCtx.resume();
  change.catch((error) => console.warn("[AUDIO] setVelmoraMute failed:", error));
  console.log(`[AUDIO] mute=${sharedAudioCtx.isMuted} (${source}) ctx.state=${sharedAudioCtx.state}`);
}

function showMute(): void {
  if (!button) return;
  const { isMuted } = sharedAudioCtx;
  button.dataset["muted"] = String(isMuted);
  button.classList.toggle("active", isMuted);
  button.title = isMuted ? "Unmute audio (local)" : "Mute audio (local)";
  button.setAttribute("aria-label", button.title);
  for (const [icon, isShown] of [
    [".mute-icon-on", !isMuted],
    [".mute-icon-off", isMuted],
  ] as const) {
    button.querySelector<SVGElement>(icon)?.style.setProperty("display", isShown ? "" : "none");
  }
}

button?.addEventListener("click", () => setVelmoraMute(!sharedAudioCtx.isMuted));
onMessage("set_mute", ({ muted, requestedBy = "(unknown)" }) => {
  console.log(`[socket] set_mute=${muted} (requested by ${requestedBy})`);
  setVelmoraMute(muted, "remote");
});
publish({ setVelmoraMute, isVelmoraMuted: () => sharedAudioCtx.isMuted });
