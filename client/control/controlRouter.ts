import { knobOf } from "../../common/knobOf.ts";
import { publish, publishFields } from "../core/pageGlobals.ts";
import { onMessage } from "../core/room.ts";
import { runAfter } from "../core/runAfter.ts";
import { onPreference } from "../state/preferences.ts";
import { onProject } from "../state/projectLife.ts";
import { oscIn } from "./devices.ts";
import { oscPath, type SignalMeta, set } from "./paramBus.ts";
import * as velmoraTargets from "./velmoraTargets.ts";

/** Where control values from outside software arrive. Nothing is sent back: what came in is never echoed. */
const incoming = {
  /** How long values wait for the bus, so that pictures land with the sound of a slower audio engine. */
  audioLatencyMs: 0,
};

const FROM_OSC: SignalMeta = { source: "osc-in" };
let isDebugging = false;

/** Sets one parameter of one cue. The value stays readable on the bus while no such cue runs. */
function routeControl(uid: string, param: string, value: unknown, meta: SignalMeta = {}): boolean {
  if (!uid || !param) {
    console.warn("[Router] Invalid route args:", { uid, param, value });
    return false;
  }
  set(`cue:${uid}.${param}`, value, { ...meta, routed: true, timestamp: Date.now() });
  if (!velmoraTargets.get(uid)) {
    if (isDebugging) console.log(`[Router] No target for ${uid}, stored in ParamBus`);
    return false;
  }
  velmoraTargets.setParam(uid, param, value, meta);
  if (isDebugging) console.log(`[Router] ${uid}.${param} = ${formatValue(value)}`);
  return true;
}

/** Sorts an OSC message by its address: to a cue's parameter at once, to the bus after the latency. */
export function handleOSCIn(address: string, args: readonly unknown[], more: SignalMeta = {}): void {
  // On its way between pages, "not a number" has become null.
  if (args.some((value) => value === null || (typeof value === "number" && !Number.isFinite(value)))) return;
  const [first, second, third] = args;
  const meta = { ...FROM_OSC, ...more };
  if (address === "/velmora/set" && args.length >= 3) {
    routeControl(String(first), String(second), third, meta);
    return;
  }
  const [, uid, param] = /^\/velmora\/([^/]+)\/([^/]+)$/.exec(address) ?? [];
  if (uid && param && args.length > 0) {
    routeControl(uid, param, first, meta);
    return;
  }
  const arrived = Date.now();
  const path = oscPath(address);
  const raw = { ...meta, raw: true };
  const write = () => {
    const segments = address.split("/").filter(Boolean);
    // Tells the bus. What is sent without a value happens once, and lasts for nobody.
    const tell = (signal: string, value: unknown, about: SignalMeta) => {
      if (args.length === 0) set(signal, 1, about);
      set(signal, value, about);
    };
    // Such an address is both: a signal that the score follows by name, and an address it may follow as such.
    if (segments.length === 2) tell(segments.join("."), first ?? 0, { ...meta, timestamp: arrived });
    tell(path, args.length === 1 ? first : args, raw);
    for (const [at, value] of args.entries()) if (at > 0) set(`${path}/${at + 1}`, value, raw);
  };
  if (more["isRestored"]) write();
  else afterLatency(write);
}

function afterLatency(write: () => void): void {
  const { audioLatencyMs } = incoming;
  if (audioLatencyMs > 0) runAfter(audioLatencyMs, write);
  else write();
}

function formatValue(value: unknown): string {
  return typeof value === "number" && !Number.isInteger(value) ? value.toFixed(4) : String(value);
}

interface Heard {
  readonly address: string;
  readonly args: readonly unknown[];
}

/** The knobs of outside software hold for the room, whatever it plays: the next piece finds them where they stand. */
const knobs = new Map<string, Heard>();

function note(heard: Heard): void {
  const knob = knobOf(heard);
  if (knob !== null) knobs.set(knob, heard);
}

function restore({ address, args }: Heard): void {
  handleOSCIn(address, args, { isRestored: true });
}

function receiveOsc(message: { readonly address?: string; readonly args?: readonly unknown[] }): void {
  const { address, args } = message;
  if (!address) {
    console.warn("[WS] OSC-in missing address:", message);
    return;
  }
  note({ address, args: args ?? [] });
  try {
    handleOSCIn(address, args ?? []);
  } catch (error) {
    console.error("[WS] OSC-in handler error:", error);
  }
  oscIn.tell({ address, args });
}

onMessage("osc_in", receiveOsc);
onMessage("osc_control", receiveOsc);
onMessage("osc_values", ({ heard }) => {
  for (const message of heard) {
    note(message);
    restore(message);
  }
});
onProject("another", () => {
  for (const knob of knobs.values()) restore(knob);
});
onMessage("control_set", (message) => {
  const { uid, param, value } = message;
  if (uid && param) handleOSCIn("/velmora/set", [uid, param, value]);
  else console.warn("[WS] control_set missing uid or param:", message);
});
onPreference("audioLatencyMs", (latency) => {
  incoming.audioLatencyMs = latency;
});

publish({
  velmoraRouter: {
    routeControl,
    handleOSCIn,
    setDebugMode: (on: boolean) => {
      isDebugging = on;
    },
  },
});
publishFields(incoming, "audioLatencyMs");
