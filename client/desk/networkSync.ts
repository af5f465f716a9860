import { isLineLost, onLine } from "../core/lostLine.ts";
import { roomSettings, setSocketEnabled } from "../core/room.ts";
import { storage } from "../core/storage.ts";
import { showPagePart } from "../ui/pageParts.ts";

/** "disabled": this performer has left the room, and finds their own way through the score. */
export type NetworkSync = "full" | "disabled";

/** A device that has left the room stays outside, also after a reload. */
export function initNetworkSync(): void {
  if (isOutside()) setSocketEnabled(false);
  paintButton();
  onLine(paintButton);
  button()?.addEventListener("click", () => setNetworkSync(isOutside() ? "full" : "disabled"));
  showPagePart("group-sync");
}

export function setNetworkSync(mode: NetworkSync): void {
  roomSettings.networkSyncMode = mode;
  storage.set("velmora.networkSyncMode", mode);
  paintButton();
  setSocketEnabled(mode === "full");
}

const button = () => document.getElementById("ws-toggle-button");
const isOutside = () => roomSettings.networkSyncMode === "disabled";

function paintButton(): void {
  const isLost = isLineLost() && !isOutside();
  let title = "Connected to group (click to disconnect for private navigation)";
  if (isOutside()) title = "Disconnected from group (click to rejoin)";
  if (isLost) title = "Connection lost, trying again (click to stay disconnected)";
  button()?.classList.toggle("line-lost", isLost);
  button()?.classList.toggle("sync-disabled", isOutside());
  button()?.classList.toggle("sync-full", !isOutside());
  button()?.setAttribute("title", title);
  button()?.setAttribute("aria-label", title);
}
