import {
  type AnyMessage,
  isOfProject,
  isOfTransport,
  type Message,
  type MessageFields,
  type MessageType,
  readMessage,
  writeMessage,
} from "../../common/messages.ts";
import { keepConnection } from "./connection.ts";
import { during } from "./happening.ts";
import { type Listeners, makeListeners } from "./listeners.ts";
import { publish, publishFields, publishState } from "./pageGlobals.ts";
import { storage } from "./storage.ts";

/**
 * What the page and the room say to each other. Nothing is queued while the connection is down: a performer plays on by
 * the page's own clock, and the room's first word on the next connection brings the page back into step.
 */
const connection = keepConnection(handleSocketMessage, introduce);

export const connectWebSocket = connection.connect;

/** Runs on every new connection, for what it owes the server. */
export const onConnect = connection.onOpen;

export const isConnected = connection.isOpen;

/** Grows with each word of the room; null while there can be none. */
export const wordsOfRoom = connection.framesHeard;

/** True where this page's performer had left the room, or opened another project offline: the room has not been there. */
export const comesFromOutside = (): boolean => connection.hasReturned() || opensHere;

/** Leaves the room, or joins it again. */
export function setSocketEnabled(on: boolean): void {
  if (on) connection.join();
  else connection.leave();
}

/** Sends one message when connected; answers whether it went out. */
export function send<T extends MessageType>(type: T, fields: MessageFields<T>): boolean {
  if (!isConnected()) return false;
  connection.send(writeMessage(type, fields));
  if (type.endsWith("_list_request")) connection.awaitList();
  return true;
}

const handlers = new Map<MessageType, Listeners<[message: AnyMessage]>>();

/** Handles a type of message from the room; the answer ends that. */
export function onMessage<T extends MessageType>(
  type: T,
  handler: (message: Message<T>) => void,
): () => void {
  const known = handlers.get(type) ?? makeListeners("[WS] Message error:");
  handlers.set(type, known);
  // The map's key is the message's type, so a handler only ever meets its own.
  return known.add(handler as (message: AnyMessage) => void);
}

export interface OwnProject {
  readonly name: string;
  /** A window of pads, which plays no score itself and belongs to the pages that have this project open. */
  readonly isBeside?: boolean;
  readonly isLoaded?: boolean;
}

let ownProject = (): OwnProject | null => null;
let spoken: string | null = null;
let drawing: NonNullable<Message<"sync">["state"]>["drawn"];
/** When the room last spoke to this page as one that plays along, in ms of the room's clock. */
let spokenAt: number | undefined;
/** On this connection, the room first hears that this page has its project open. */
let opensHere = false;

/** To be set by the code that opens projects: which one this page has, if any. */
export function registerOwnProject(find: () => OwnProject | null): void {
  ownProject = find;
}

/** The project of which the room last spoke to this page. */
export const spokenProject = (): string | null => spoken;

/** This page opens its score anew. Until the room has spoken to it again, that alone knows which pages and rests are on. */
export function beginAnew(): void {
  spokenAt = undefined;
}

/** Tells the server which project this page has open, so that the room's first word is of that one. */
function introduce(): Record<string, string> {
  const own = ownProject();
  opensHere = own !== null && own.name !== spoken;
  if (!own) return {};
  if (own.isBeside || opensHere) return { [own.isBeside ? "beside" : "opens"]: own.name };
  const isFromInside = spokenAt !== undefined && !connection.hasReturned();
  return { plays: own.name, ...(isFromInside && { heard: String(spokenAt) }) };
}

/** The room has yet to hear that this page has gone on to another project. */
function isOfLastProject(): boolean {
  const own = ownProject();
  return own !== null && spoken !== null && own.name !== spoken;
}

let transportIsolated = false;

/** While true, this page plays alone: the room's transport does not concern it, and all else of the room still arrives. */
export function isolateFromTransport(on: boolean): void {
  transportIsolated = on;
}

export const isTransportIsolated = (): boolean => transportIsolated;

/** Whether the room can say how this page's transport is to go. */
export const hearsTransport = (): boolean => isConnected() && !transportIsolated;

/** Takes one frame of the connection to the handlers of its type. */
export function handleSocketMessage(text: string): void {
  const reading = readMessage(text);
  if (!reading.message) {
    console.error("[WS] Message error:", reading.reason);
    return;
  }
  const message = reading.message.type === "sync" ? noteSync(reading.message) : reading.message;
  if (message.type.endsWith("_list_response")) connection.noteList();
  if (transportIsolated && isOfTransport(message.type)) return;
  if (isOfLastProject() && isOfProject(message.type)) return;
  hearMessage(message);
}

/** Adds the drawing by which the room's state goes: the room tells that only once for each save. */
function noteSync(message: Message<"sync">): Message<"sync"> {
  const { state, at } = message;
  if (ownProject()?.isLoaded) spokenAt = at;
  if (!state) return message;
  spoken = state.project ?? spoken;
  if (state.drawn !== undefined) drawing = state.drawn;
  return { ...message, state: { ...state, drawn: drawing } };
}

/** Has the page hear a message, its own or the room's: what it does then belongs to the event that has caused the message. */
export function hearMessage(message: AnyMessage): void {
  const event = "event" in message && message.event ? message.event : null;
  during({ event }, () => handlers.get(message.type)?.tell(message));
}

/** How this device takes part in the room, as its browser remembers it. */
export const roomSettings = {
  networkSyncMode: storage.get("velmora.networkSyncMode") === "disabled" ? "disabled" : "full",
  viewSyncMode: storage.get("velmora.viewSyncMode") ?? "local",
};

publish({ connectWebSocket });
publishFields(roomSettings, "networkSyncMode", "viewSyncMode");
publishState<{ socket: WebSocket | null; wsEnabled: boolean; transportIsolated: boolean }>({
  socket: { get: connection.socket },
  wsEnabled: { get: () => !connection.hasLeft(), set: setSocketEnabled },
  transportIsolated: { get: isTransportIsolated, set: isolateFromTransport },
});
