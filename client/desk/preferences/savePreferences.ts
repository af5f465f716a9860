import { roomSettings } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { changePreferences } from "../../files/preferencesFile.ts";
import { adoptProjectOffset } from "../../score/playheadOffset.ts";
import { setSpeed } from "../../transport/speed/speedControls.ts";
import { setNetworkSync } from "../networkSync.ts";
import { setScoreOverviewVisible } from "../overview/scoreOverview.ts";
import type { EditedPreferences } from "./preferencesForm.ts";

/** Writes what a performer has changed, and puts into force here and in the room what can be at once. */
export async function savePreferences({ changes, shown, local }: EditedPreferences): Promise<void> {
  await changePreferences(changes, shown);
  console.log("[Preferences] Saved successfully");
  const { defaultPlaybackSpeed, playheadOffset, showScoreOverview } = changes;
  // The room plays on at the speed it has, unless that was what was changed.
  if (Number(defaultPlaybackSpeed) > 0) setSpeed(1);
  if (typeof playheadOffset === "number") adoptProjectOffset(playheadOffset / 100);
  // Also against what was chosen on this device before.
  if (typeof showScoreOverview === "boolean") setScoreOverviewVisible(showScoreOverview);
  keepForDevice(local);
}

function keepForDevice({ networkSyncMode, viewSyncMode }: EditedPreferences["local"]): void {
  if (viewSyncMode !== roomSettings.viewSyncMode) {
    roomSettings.viewSyncMode = String(viewSyncMode);
    storage.set("velmora.viewSyncMode", roomSettings.viewSyncMode);
    console.log("[Preferences] View sync mode:", viewSyncMode);
  }
  // Last: whoever leaves the room has nothing more to say to it.
  if (networkSyncMode !== roomSettings.networkSyncMode) {
    setNetworkSync(networkSyncMode === "disabled" ? "disabled" : "full");
  }
}
