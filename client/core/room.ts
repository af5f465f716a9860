import {
  type AnyMessage,
  type Message,
  type MessageFields,
  type MessageType,
  readMessage,
  writeMessage,
} from "../../common/messages.ts";
import { randomSuffix } from "../../common/randomSuffix.ts";
import { type Listeners, makeListeners } from "./listeners.ts";
import { publish, publishFields, publishState } from "./pageGlobals.ts";
import { storage } from "./storage.ts";

/**
 * The page's one connection to the room. Nothing is queued while it is down: a performer plays on by the
 * page's own clock, and the room's first word on the next connection brings the page back into step.
 */
const RETRY_MS = 2000;
/** A browser goes on for half a minute with an attempt whose first packet was lost. */
const OPENING_MS = 2000;
/** The room speaks four times a second; a connection silent for this long is dead, whatever the browser says. */
const SILENCE_MS = 5000;
/** Everything waits behind a long list: on a hall's network, where all pages ask for it at once, for a while. */
const LIST_MS = 60_000;

/** What a performer who has left the room's transport no longer follows. */
const TRANSPORT_MESSAGE_TYPES: ReadonlySet<MessageType> = new Set<MessageType>([
  "pause",
  "pause_tick",
  "cue_pause",
  "resume_after_pause",
  "jump",
  "sync",
  "set_speed_multiplier",
]);

/** By this the server knows a page that comes back, and lets go of its old connection. */
const PAGE_ID = randomSuffix() + randomSuffix();

const handlers = new Map<MessageType, Listeners<[message: AnyMessage]>>();
const connections = makeListeners("[WS] Opening message failed:");

let socket: WebSocket | null = null;
let enabled = true;
let connecting = false;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
let silenceTimer: ReturnType<typeof setTimeout> | undefined;
let patience = OPENING_MS;
let listsAwaited = 0;
let wordsHeard = 0;
let transportIsolated = false;
let isReturn = false;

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

/** Runs on every new connection, for what it owes the server. */
export const onConnect = connections.add;

/** Sends one message when connected; answers whether it went out. */
export function send<T extends MessageType>(type: T, fields: MessageFields<T>): boolean {
  if (!isConnected()) return false;
  socket!.send(writeMessage(type, fields));
  if (type.endsWith("_list_request")) {
    listsAwaited++;
    listenForSilence();
  }
  return true;
}

export function isConnected(): boolean {
  return socket?.readyState === WebSocket.OPEN;
}

/** Grows with each word of the room; null while there can be none, since a long list holds them up or the room is left. */
export function wordsOfRoom(): number | null {
  return enabled && !(listsAwaited > 0 && isConnected()) ? wordsHeard : null;
}

export async function connectWebSocket(): Promise<void> {
  if (!enabled || connecting || isConnected()) return;
  connecting = true;
  clearTimeout(retryTimer);
  const address = await endpoint();
  connecting = false;
  // The performer may have left the room while the address was being asked for.
  if (!enabled) return;
  try {
    open(new WebSocket(`${address}/?page=${PAGE_ID}`), address);
  } catch (error) {
    console.error(`[WS] Init failed: ${error instanceof Error ? error.message : error}`);
  }
}

/** Leaves the room, or joins it again. */
export function setSocketEnabled(on: boolean): void {
  enabled = on;
  if (on) {
    void connectWebSocket();
    return;
  }
  isReturn = true;
  clearTimeout(retryTimer);
  drop();
}

/** True on a connection of somebody who had left the room: where they are now, the room has not been. */
export const hasReturned = (): boolean => isReturn;

/** While true, this page's transport goes its own way; everything else of the room still arrives. */
export function isolateFromTransport(on: boolean): void {
  transportIsolated = on;
}

export const isTransportIsolated = (): boolean => transportIsolated;

/** Takes one frame of the connection to the handlers of its type. */
export function handleSocketMessage(text: string): void {
  const reading = readMessage(text);
  if (!reading.message) {
    console.error("[WS] Message error:", reading.reason);
    return;
  }
  const { message } = reading;
  if (message.type.endsWith("_list_response")) listsAwaited--;
  if (transportIsolated && TRANSPORT_MESSAGE_TYPES.has(message.type)) return;
  handlers.get(message.type)?.tell(message);
}

function open(next: WebSocket, address: string): void {
  drop();
  socket = next;
  silenceTimer = setTimeout(giveUp, patience);
  next.onopen = () => {
    console.log(`[WS] Connected to ${address}`);
    patience = OPENING_MS;
    listsAwaited = 0;
    listenForSilence();
    connections.tell();
  };
  next.onmessage = ({ data }) => {
    wordsHeard++;
    if (typeof data === "string") handleSocketMessage(data);
    listenForSilence();
  };
  next.onerror = (event) => console.error("[WS] Error:", event);
  next.onclose = ({ code }) => {
    console.warn(`[WS] Closed: ${code}`);
    isReturn = false;
    retryLater();
  };
}

/** Where the server has just told its address, the network is there, and only slow. */
function giveUp(): void {
  console.warn("[WS] No answer - trying again");
  patience *= 2;
  drop();
  void connectWebSocket();
}

/** Lets go of the present connection without waiting for its farewell: a dead line never answers. */
function drop(): void {
  clearTimeout(silenceTimer);
  if (!socket) return;
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
  socket.close();
  socket = null;
}

function retryLater(): void {
  clearTimeout(silenceTimer);
  clearTimeout(retryTimer);
  if (enabled) retryTimer = setTimeout(() => void connectWebSocket(), RETRY_MS);
}

function listenForSilence(): void {
  clearTimeout(silenceTimer);
  silenceTimer = setTimeout(
    () => {
      console.warn("[WS] The server has fallen silent - reconnecting");
      isReturn = false;
      drop();
      void connectWebSocket();
    },
    listsAwaited > 0 ? LIST_MS : SILENCE_MS,
  );
}

async function endpoint(): Promise<string> {
  const scheme = location.protocol === "https:" ? "wss" : "ws";
  try {
    const response = await fetch("/config", { signal: AbortSignal.timeout(RETRY_MS) });
    const { websocketPort } = (await response.json()) as { websocketPort: number };
    return `${scheme}://${location.hostname}:${websocketPort}`;
  } catch {
    patience = OPENING_MS;
    return `${scheme}://${location.host || "127.0.0.1:8001"}`;
  }
}

addEventListener("online", () => {
  console.log("[WS] Network online - attempting reconnection");
  drop();
  void connectWebSocket();
});
addEventListener("offline", () => console.log("[WS] Network offline"));

/** How this device takes part in the room, as its browser remembers it. */
export const roomSettings = {
  networkSyncMode: storage.get("velmora.networkSyncMode") === "disabled" ? "disabled" : "full",
  viewSyncMode: storage.get("velmora.viewSyncMode") ?? "local",
};

publish({ connectWebSocket });
publishFields(roomSettings, "networkSyncMode", "viewSyncMode");
publishState<{ socket: WebSocket | null; wsEnabled: boolean; transportIsolated: boolean }>({
  socket: { get: () => socket },
  wsEnabled: { get: () => enabled, set: setSocketEnabled },
  transportIsolated: { get: isTransportIsolated, set: isolateFromTransport },
});
