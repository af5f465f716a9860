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

/** Where the connection stands, in the order in which it goes on. */
type Line =
  /** The performer plays outside of the room. */
  | { readonly is: "left" }
  /** Tried again in a while. */
  | { readonly is: "closed" }
  /** The server is asked where its socket is. */
  | { readonly is: "asking" }
  | { readonly is: "opening" }
  | { readonly is: "open"; listsAwaited: number };

let line: Line = { is: "closed" };
/** Ends a state that lasts for too long. */
let timer: ReturnType<typeof setTimeout> | undefined;
/** The last that there was, also when it is closed. */
let socket: WebSocket | null = null;
/** How long the line may be opening, in ms. */
let patience = OPENING_MS;
let isReturn = false;
let wordsHeard = 0;
let transportIsolated = false;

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
  if (socket?.readyState !== WebSocket.OPEN) return false;
  socket.send(writeMessage(type, fields));
  if (line.is === "open" && type.endsWith("_list_request")) {
    line.listsAwaited++;
    listenForSilence();
  }
  return true;
}

export function isConnected(): boolean {
  return socket?.readyState === WebSocket.OPEN;
}

/** Grows with each word of the room; null while there can be none, since a long list holds them up or the room is left. */
export function wordsOfRoom(): number | null {
  const isHeldUp = line.is === "open" && line.listsAwaited > 0;
  return line.is === "left" || isHeldUp ? null : wordsHeard;
}

export async function connectWebSocket(): Promise<void> {
  if (line.is === "left" || line.is === "asking" || isConnected()) return;
  letGo();
  const asking: Line = { is: "asking" };
  line = asking;
  const address = await endpoint();
  // The performer may have left the room meanwhile.
  if (line !== asking) return;
  try {
    open(new WebSocket(`${address}/?page=${PAGE_ID}`), address);
  } catch (error) {
    line = { is: "closed" };
    console.error(`[WS] Init failed: ${error instanceof Error ? error.message : error}`);
  }
}

/** Leaves the room, or joins it again. */
export function setSocketEnabled(on: boolean): void {
  if (on) {
    if (line.is === "left") line = { is: "closed" };
    void connectWebSocket();
    return;
  }
  letGo();
  socket = null;
  line = { is: "left" };
  isReturn = true;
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
  if (line.is === "open" && message.type.endsWith("_list_response")) line.listsAwaited--;
  if (transportIsolated && TRANSPORT_MESSAGE_TYPES.has(message.type)) return;
  handlers.get(message.type)?.tell(message);
}

function open(next: WebSocket, address: string): void {
  socket = next;
  line = { is: "opening" };
  endAfter(patience, giveUp);
  next.onopen = () => {
    console.log(`[WS] Connected to ${address}`);
    patience = OPENING_MS;
    line = { is: "open", listsAwaited: 0 };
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
    line = { is: "closed" };
    endAfter(RETRY_MS, connectWebSocket);
  };
}

/** Where the server has just told its address, the network is there, and only slow. */
function giveUp(): void {
  console.warn("[WS] No answer - trying again");
  patience *= 2;
  void connectWebSocket();
}

function listenForSilence(): void {
  // What the room has just said may have had the performer leave.
  if (line.is !== "open") return;
  endAfter(line.listsAwaited > 0 ? LIST_MS : SILENCE_MS, () => {
    console.warn("[WS] The server has fallen silent - reconnecting");
    isReturn = false;
    reconnect();
  });
}

function endAfter(ms: number, end: () => void): void {
  clearTimeout(timer);
  timer = setTimeout(end, ms);
}

function reconnect(): void {
  letGo();
  void connectWebSocket();
}

/** Ends the present connection without waiting for its farewell: a dead line never answers. */
function letGo(): void {
  clearTimeout(timer);
  if (!socket) return;
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
  socket.close();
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
  reconnect();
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
  wsEnabled: { get: () => line.is !== "left", set: setSocketEnabled },
  transportIsolated: { get: isTransportIsolated, set: isolateFromTransport },
});
