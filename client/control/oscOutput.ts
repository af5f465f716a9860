import { type OscMessage, oscPacketOf } from "../../common/oscPacket.ts";
import { happening } from "../core/happening.ts";
import { publish, publishState } from "../core/pageGlobals.ts";
import { onConnect, send } from "../core/room.ts";
import { runAfter } from "../core/runAfter.ts";
import { serverClock } from "../core/serverClock.ts";
import { identity, type RoomClient } from "../state/identity.ts";
import { chooseForScreen, onPreference } from "../state/preferences.ts";
import { transport } from "../state/transport.ts";

/**
 * The one road by which cues reach outside software: the server sends on what it gets here. What moves all the
 * time is thinned for each address, and its last value always arrives.
 */
const STREAM_INTERVAL_MS = 16;

/** Kinds that report where something stands. All others are events, each of which counts. */
const STREAMS: ReadonlySet<OscMessage["type"]> = new Set<OscMessage["type"]>([
  "osc_value",
  "osc_control",
  "osc_rotate",
  "osc_scale",
  "osc_color",
  "osc_fade",
]);

interface Stream {
  lastSent: number;
  held: OscMessage | null;
}

export interface MonitorEntry {
  readonly type: string;
  readonly args: readonly unknown[];
  /** Milliseconds since the epoch. */
  readonly lastUpdated: number;
}

const streams = new Map<string, Stream>();
/** What was last meant for each address, muted or not. */
export const oscMonitor = new Map<string, MonitorEntry>();
let muted = false;

/** Sends a message, or the values of a record to an address. With `immediate`, one of a streaming kind is an event. */
export function sendOSC(message: OscMessage, options?: { readonly immediate?: boolean }): void;
export function sendOSC(address: string, fields: Readonly<Record<string, unknown>>): void;
export function sendOSC(
  what: OscMessage | string,
  details: { readonly immediate?: boolean } | Readonly<Record<string, unknown>> = {},
): void {
  try {
    if (typeof what === "string") {
      const args = Object.values(details);
      sendMessage({ type: "osc_value", addr: what, args, timestamp: Date.now() }, true);
    } else {
      sendMessage(what, !STREAMS.has(what.type) || Boolean(details.immediate));
    }
  } catch (error) {
    // A cue plays on whatever became of its message.
    console.error("[osc] message not sent:", error);
  }
}

/** When something happens and by what event, so that the room knows it again when other pages, or notes, tell it. */
export function thisMoment() {
  return {
    at: serverClock.roughlyNow(),
    elapsedTime: transport.elapsedTime,
    event: happening().event ?? undefined,
  };
}

/** False while this page keeps silent towards outside software. */
export function hasOscOutput(): boolean {
  return !muted;
}

export function toggleMuted(): void {
  setMuted(!muted);
  chooseForScreen("oscOutput", !muted);
}

/** The room keeps one page as its source of OSC, so it hears of every change. */
function setMuted(flag: boolean): void {
  if (flag === muted) return;
  muted = flag;
  tellMuted();
}

/** Whether the server would send on what this page sends. While that is not certain, it counts as yes. */
export function isHeardOutside(clients: readonly RoomClient[], name?: string, color?: string): boolean {
  const own = clients.filter((client) => client.name === name && client.color === color);
  return (
    own.length === 0 || own.some((client) => client.oscSource) || !clients.some((client) => client.oscSource)
  );
}

function sendMessage(message: OscMessage, isEvent: boolean): void {
  const packet = oscPacketOf(message);
  if (!packet) return;
  const { address, args } = packet;
  oscMonitor.set(address, { type: message.type, args, lastUpdated: Date.now() });
  if (!isEvent) {
    thin(address, message);
    return;
  }
  release(streams.get(address));
  // Every page tells its events, and the room lets each be heard once. Some know their moment to the millisecond.
  deliver({ ...thisMoment(), ...message });
}

function thin(address: string, message: OscMessage): void {
  const now = performance.now();
  const stream = streams.get(address) ?? { lastSent: Number.NEGATIVE_INFINITY, held: null };
  streams.set(address, stream);
  const wait = stream.lastSent + STREAM_INTERVAL_MS - now;
  if (stream.held) {
    stream.held = message;
  } else if (wait > 0) {
    stream.held = message;
    runAfter(wait, () => release(stream));
  } else {
    stream.lastSent = now;
    deliver(message);
  }
}

function release(stream: Stream | undefined): void {
  if (!stream?.held) return;
  const message = stream.held;
  stream.held = null;
  stream.lastSent = performance.now();
  deliver(message);
}

function deliver(message: OscMessage): void {
  if (muted) return;
  const { clients, localClientName, localClientColor } = identity;
  // The server would drop the streams of other pages than its source.
  const isSaidAnyway = message.own || message.at !== undefined;
  if (!isSaidAnyway && !isHeardOutside(clients, localClientName, localClientColor)) return;
  const { type, ...fields } = message;
  send(type, fields);
}

function tellMuted(): void {
  send("osc_output_state", { enabled: !muted });
}

onConnect(tellMuted);
onPreference("oscOutput", (isOn) => setMuted(!isOn));
publish({ velmoraOSC: { setMuted }, velmoraOSCMonitor: oscMonitor });
publishState({ oscMuted: { get: () => muted } });
