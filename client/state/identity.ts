import type { Message } from "../../common/messages.ts";
import { publishFields } from "../core/pageGlobals.ts";
import { onMessage, send } from "../core/room.ts";
import { storage } from "../core/storage.ts";

/** A client as the room lists it. */
export type RoomClient = Message<"client_list">["clients"][number];

export interface IdentityState {
  localClientName: string | undefined;
  /** "#rrggbb", unset until settled. */
  localClientColor: string | undefined;
  /** Everybody in the room, this client included. */
  clients: readonly RoomClient[];
  /** The project's role names. */
  savedClientNames: readonly string[];
}

export const identity: IdentityState = {
  localClientName: undefined,
  localClientColor: undefined,
  clients: [],
  savedClientNames: [],
};

/** Of a client that has not told its colour. */
export const UNNAMED_COLOR = "#ffaa00";

/** The colour in which others see what this performer has done. */
export function ownColor(unnamed = UNNAMED_COLOR): string {
  return identity.localClientColor || storage.get("clientColor") || unnamed;
}

/** What the room calls somebody who has not given a name. */
const GUEST_NAME = "velmora.guestName";

function knownName(): string | undefined {
  return identity.localClientName || storage.get("clientName") || storage.get(GUEST_NAME) || undefined;
}

/** By this name a device keeps what belongs to its performer. */
export const performerName = () => knownName() ?? "default";

/**
 * The room greets a page with a name and a colour; those that this device has already are told in return. A guest
 * stays the same one, also through a reload.
 */
function answerGreeting({ name, color }: Message<"welcome">): void {
  const ownName = knownName();
  if (!ownName && name) storage.set(GUEST_NAME, name);
  const ownColor = identity.localClientColor || storage.get("clientColor");
  if (!ownColor && color) storage.set("clientColor", color);
  identity.localClientName = ownName || name;
  identity.localClientColor = ownColor || color;
  if (ownName) send("update_client_name", { name: ownName, color: identity.localClientColor });
}

onMessage("welcome", answerGreeting);
onMessage("client_list", ({ clients }) => {
  identity.clients = clients;
});
publishFields(identity, ...(Object.keys(identity) as (keyof IdentityState)[]));
