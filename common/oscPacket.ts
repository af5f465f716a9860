/*
 * Turns a message into the address and flat argument list of an OSC packet. The address is settled
 * first, and without one there is no packet; then the arguments are picked by message type and
 * reduced to numbers and strings. Both switches go by `type`, so a new kind needs a look at each,
 * or it falls to their defaults, which expect an `args` array.
 */
import type { Message } from "./messages.ts";

/** What outside software receives: the server sends it, and the page shows it beforehand. */
export interface OscPacket {
  readonly address: string;
  readonly args: readonly (number | string)[];
}

export type OscMessageType =
  | "osc_value"
  | "osc_trigger"
  | "osc_control"
  | "osc_rotate"
  | "osc_scale"
  | "osc_color"
  | "osc_fade"
  | "osc_synth"
  | "osc_audio_pool"
  | "osc_audio_trigger"
  | "velmora/metro"
  | "toggle_claim"
  | "osc_obj2path"
  | "osc_audio_play"
  | "osc_audio_stop";

/**
 * Maps over the types one by one to get a union, so that a `case` on `type` narrows to the fields
 * of that message.
 */
export type OscMessage = { [T in OscMessageType]: Message<T> }[OscMessageType];

/** The packet of a message; null when the message names no address. */
export function oscPacketOf(message: OscMessage): OscPacket | null {
  const address = addressOf(message);
  // An empty address counts as none, like null and undefined.
  return address ? { address: legalAddress(address), args: readable(argumentsOf(message)) } : null;
}

/** An address in full, or one that stands under "/velmora/". */
function addressOf(message: OscMessage): string | null | undefined {
  switch (message.type) {
    case "osc_control":
      // Even an address with a leading slash goes under `control/`: `/lane` ends as
      // `/velmora/control/lane`. The slash is dropped first, or there would be two in a row.
      return message.addr && `control/${message.addr.replace(/^\//, "")}`;
    case "osc_rotate":
      return message.addr || `rotate/${message.uid}`;
    case "osc_scale":
      return message.addr || `scale/${message.uid}`;
    case "osc_color":
      return message.addr || `color/${message.uid}`;
    case "osc_fade":
      return message.addr || `fade/${message.uid}`;
    case "osc_synth":
      return message.addr || (message.uid ? `synth/${message.uid}` : "synth");
    case "osc_audio_pool":
      return message.addr || "audio/pool";
    case "osc_audio_trigger":
      return message.addr || "audio/trigger";
    case "velmora/metro":
      return message.addr || `metronome/${message.uid}`;
    case "toggle_claim":
      return message.addr;
    default:
      // `osc_value` and `osc_trigger` come here too, along with the kinds that may lack `args`.
      return Array.isArray(message.args) ? message.addr : null;
  }
}

function argumentsOf(message: OscMessage): readonly unknown[] {
  switch (message.type) {
    case "osc_value":
    case "osc_trigger":
      return message.args;
    case "osc_control":
      return [message.value, message.t];
    case "osc_rotate":
      return [message.deg, message.rad, message.norm];
    case "osc_scale":
      return [message.sx, message.sy, message.avg, message.norm];
    case "osc_color":
      return [message.h, message.s, message.l, message.hNorm, message.sNorm, message.lNorm];
    case "osc_fade":
      return [message.value];
    case "osc_synth":
      return [message.state, ...synthArguments(message)];
    case "osc_audio_pool":
      return [message.filename, message.amp, message.fadeIn, message.fadeOut, message.pan, message.speed];
    case "osc_audio_trigger":
      return [message.filename, message.volume, message.loop];
    case "velmora/metro":
      return [message.beat, message.bpm, message.client];
    case "toggle_claim":
      return [message.uid, message.state, message.client];
    default:
      return Array.isArray(message.args) ? message.args : [];
  }
}

/**
 * Places depend on the state: counting the state itself, `amp` is fourth after "start", second
 * after "update" and third after "step".
 */
function synthArguments(message: Message<"osc_synth">): readonly unknown[] {
  switch (message.state) {
    case "start":
      return [message.wave, message.freq, message.amp, message.lifetime];
    case "update":
      return [message.amp, message.lifetime];
    case "step":
      return [message.freq, message.amp, message.dur];
    case "stop":
      return [message.rel];
  }
}

/** Absent values at the end are left out; one in the middle counts as 0, so that places stay fixed. */
function readable(values: readonly unknown[]): (number | string)[] {
  // With nothing but undefined, `findLastIndex` gives -1 and the slice is empty. A null at the end
  // is not cut off; it becomes 0.
  const sent = values.slice(0, values.findLastIndex((value) => value !== undefined) + 1);
  return sent.map((value) => {
    // A zero character would end the text.
    if (typeof value === "string") return value.replaceAll("\0", "");
    const number = typeof value === "boolean" ? Number(value) : value;
    // Finite must hold at 32 bits: 1e39 would overflow to infinity there, so it becomes 0. A
    // number that passes is returned unrounded.
    return typeof number === "number" && Number.isFinite(Math.fround(number)) ? number : 0;
  });
}

function legalAddress(address: string): string {
  const full = address.startsWith("/") ? address : `/velmora/${address}`;
  // Replaces characters that OSC reserves for patterns, and whitespace, one for one; slashes stay
  // as separators.
  return full.replace(/[\s\0#*,?[\]{}]/g, "_");
}
