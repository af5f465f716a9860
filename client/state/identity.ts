import type { Message } from "../../common/messages.ts";
import { publishFields } from "../core/pageGlobals.ts";
import { onMessage, send } from "../core/room.ts";
import { storage } from "../core/storage.ts";
import { makePageEvent } from "../core/windowEvents.ts";

export type RoomClient = Message<"client_list">["clients"][number];

export interface IdentityState {
  localClientName: string | undefined;
  /** Mostly "#rrggbb"; the page's address can name any colour that the style sheet knows. */
  localClientColor: string | undefined;
  /** Everybody in the room, this client included, in order of arrival. */
  clients: readonly RoomClient[];
  /** The project's role names. */
  savedClientNames: readonly string[];
}

/** The desk settles name and colour before the page joins the room. */
export const identity: IdentityState = {
  localClientName: undefined,
  localClientColor: undefined,
  clients: [],
  savedClientNames: [],
};

/** The names of those whom this performer has chosen to play shared sounds alone; empty for everybody. */
export const selectedClients = new Set<string>();

/** What a message says of those for whom it is meant. Those who have left are chosen no longer, until they come back. */
export function targetClients(): { readonly targetClients?: string[] } {
  const chosen = identity.clients.map(({ name }) => name).filter((name) => selectedClients.has(name));
  return chosen.length > 0 ? { targetClients: chosen } : {};
}

/** Whether a message that names those it is meant for means this performer. */
export function isMeantHere(chosen: readonly string[] | undefined): boolean {
  return !chosen?.length || chosen.includes(identity.localClientName ?? "");
}

/** The colour of a client that has not told its own. */
export const UNNAMED_COLOR = "#ffaa00";

/** Announced when this performer has another colour. */
export const colorChanged = makePageEvent<{ readonly color: string }>("velmora:client-color-changed");

/** The colour in which others see what this performer has done. */
export function ownColor(unnamed = UNNAMED_COLOR): string {
  return identity.localClientColor || storage.get("clientColor") || unnamed;
}

/** The name by which a device keeps what belongs to its performer. */
export const performerName = () => identity.localClientName || storage.get("clientName") || "default";

/** Tells the room who this is; a room that has been left hears it at the next greeting. */
export function sendClientNameUpdate(): void {
  const { localClientName: name, localClientColor: color } = identity;
  if (name) send("update_client_name", { name, color });
}

onMessage("welcome", sendClientNameUpdate);
onMessage("client_list", ({ clients }) => {
  identity.clients = clients;
});
publishFields(identity, ...(Object.keys(identity) as (keyof IdentityState)[]));
