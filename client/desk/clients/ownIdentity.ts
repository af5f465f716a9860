import { randomSuffix } from "../../../common/randomSuffix.ts";
import { storage } from "../../core/storage.ts";
import { announce } from "../../core/windowEvents.ts";
import { colorChanged, identity, sendClientNameUpdate } from "../../state/identity.ts";
import { DEFAULT_MARKER_COLOR } from "../../ui/colors.ts";

/** The page's address has named this colour: it counts for this page alone, and yields to nobody. */
let isColorGiven = false;

/** Who this page is: by its address, so that a link can set up a device for a stage, else as on the last visit. */
export function settleIdentity(address = location.search): void {
  const given = new URLSearchParams(address);
  const color = given.get("color")?.trim();
  isColorGiven = Boolean(color);
  identity.localClientName =
    given.get("role")?.trim() || remembered("clientName", () => `guest-${randomSuffix().slice(2)}`);
  identity.localClientColor =
    color?.replace(/^[0-9a-f]{6}$/i, "#$&") || remembered("clientColor", () => DEFAULT_MARKER_COLOR);
}

function remembered(key: string, invent: () => string): string {
  const known = storage.get(key) || invent();
  storage.set(key, known);
  return known;
}

function setLocalClientColor(color: string): void {
  // Only what the performer has chosen is kept.
  if (color !== identity.localClientColor) isColorGiven = false;
  if (!isColorGiven) storage.set("clientColor", color);
  identity.localClientColor = color;
  colorChanged.tell({ color });
}

/** Without a name, the colour alone changes, and the room hears of it at the next greeting. */
export function changeIdentity(name: string, color: string): void {
  if (name && name !== identity.localClientName) {
    storage.set("clientName", name);
    identity.localClientName = name;
  }
  setLocalClientColor(color);
  if (!name) return;
  sendClientNameUpdate();
  announce("velmora:client-name-changed", { name, color });
}

/** Takes the colour that a full room leaves to this client. */
export function yieldColor(color: string): void {
  if (isColorGiven) return;
  console.log("[clients] Assigned unique color:", color);
  setLocalClientColor(color);
  sendClientNameUpdate();
}
