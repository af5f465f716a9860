import { isLineLost, onLine } from "../core/lostLine.ts";
import { roomSettings, setSocketEnabled } from "../core/room.ts";
import { storage } from "../core/storage.ts";
import { tellSwitched } from "../ui/switches.ts";

/** "disabled": this performer has left the room, and finds their own way through the score. */
export type NetworkSync = "full" | "disabled";

/** A device that has left the room stays outside, also after a reload. */
export function initNetworkSync(): void {
  if (isOutside()) setSocketEnabled(false);
  onLine(tellSwitched);
}

export function setNetworkSync(mode: NetworkSync): void {
  roomSettings.networkSyncMode = mode;
  storage.set("velmora.networkSyncMode", mode);
  tellSwitched();
  setSocketEnabled(mode === "full");
}

export const toggleNetworkSync = (): void => setNetworkSync(isOutside() ? "full" : "disabled");

export const isOutside = () => roomSettings.networkSyncMode === "disabled";
const isLost = () => isLineLost() && !isOutside();

export function tellSync(): string {
  if (isOutside()) return "Disconnected from group (click to rejoin)";
  if (isLost()) return "Connection lost, trying again (click to stay disconnected)";
  return "Connected to group (click to disconnect for private navigation)";
}

export function showSync(button: HTMLElement): void {
  button.classList.toggle("line-lost", isLost());
  button.classList.toggle("sync-disabled", isOutside());
  button.classList.toggle("sync-full", !isOutside());
}
