import { publish } from "../../core/pageGlobals.ts";
import { makePageEvent } from "../../core/windowEvents.ts";
import { onProject } from "../../state/projectLife.ts";

/**
 * Handles that a performer keeps to themselves: presets and other screens leave them alone. Nobody else knows, and
 * they stay so while their pad comes and goes, until the piece is over.
 */
const muted = new Set<string>();
onProject("another", () => muted.clear());

export const muteChanged = makePageEvent<{
  readonly uid: string;
  readonly handleId: string;
  readonly muted: boolean;
}>("controlxy:handleMuteChanged");
export const mutesCleared = makePageEvent("controlxy:allMutesCleared");

export function isHandleMuted(uid: string, handleId: string): boolean {
  return muted.has(`${uid}:${handleId}`);
}

function setHandleMuted(uid: string, handleId: string, isMuted: boolean): void {
  const key = `${uid}:${handleId}`;
  if (isMuted) muted.add(key);
  else muted.delete(key);
  muteChanged.tell({ uid, handleId, muted: Boolean(isMuted) });
}

export function toggleHandleMuted(uid: string, handleId: string): boolean {
  const isMuted = !isHandleMuted(uid, handleId);
  setHandleMuted(uid, handleId, isMuted);
  return isMuted;
}

publish({
  controlXYMute: {
    isHandleMuted,
    setHandleMuted,
    toggleHandleMuted,
    getMutedHandles: () => [...muted],
    clearAllMutes() {
      muted.clear();
      mutesCleared.tell();
    },
  },
});
