import { createSocket, type Socket } from "node:dgram";
import { once } from "node:events";
import { fromBuffer, type OscArgOutputOrArray, type OscPacketOutput } from "osc-min";
import type { OscPacket } from "../../common/oscPacket.ts";
import type { OscDestination } from "../settings/settings.ts";
import { openOscOutput } from "./oscOutput.ts";

export interface IncomingOsc {
  readonly address: string;
  readonly args: (number | string | boolean)[];
}

export interface OscPort {
  /** One packet for each destination, at once. */
  send(packet: OscPacket): void;
  sendTo(destinations: readonly OscDestination[]): Promise<void>;
  /** Hears on this port from now on. Rejects when it cannot be opened; then the old one stays. */
  listen(port: number): Promise<void>;
  /** The port it hears on; null while there is none. */
  listeningPort(): number | null;
  close(): void;
}

/** The UDP side of the room: what cues say to outside software, and what that says to the room. */
export function openOsc(hear: (message: IncomingOsc) => void): OscPort {
  const output = openOscOutput();
  let input: Socket | null = null;

  return {
    send: output.send,
    sendTo: output.sendTo,

    async listen(port) {
      const next = createSocket("udp4");
      next.bind(port);
      await once(next, "listening").catch((error) => {
        next.close();
        throw error;
      });
      next.on("error", (error) => console.warn("[OSC] Listening failed:", error.message));
      next.on("message", (packet) => {
        for (const message of readPacket(packet)) hear(message);
      });
      input?.close();
      input = next;
    },

    listeningPort: () => input?.address().port ?? null,

    close() {
      output.close();
      input?.close();
      input = null;
    },
  };
}

/** The messages of one packet, bundles taken apart in order. */
function readPacket(packet: Buffer): IncomingOsc[] {
  try {
    return messagesIn(fromBuffer(packet));
  } catch (error) {
    console.warn(
      "[OSC] A packet that is no OSC was passed over:",
      error instanceof Error ? error.message : error,
    );
    return [];
  }
}

function messagesIn(packet: OscPacketOutput): IncomingOsc[] {
  if (packet.oscType === "bundle") return packet.elements.flatMap(messagesIn);
  return [{ address: packet.address, args: packet.args.flatMap(readArgument) }];
}

/** Numbers, texts, true and false; outside software has no use of its own for the other types here. */
function readArgument(argument: OscArgOutputOrArray): (number | string | boolean)[] {
  switch (argument.type) {
    case "integer":
    case "float":
    case "double":
      return [Number.isFinite(argument.value) ? argument.value : 0];
    case "string":
    case "symbol":
    case "true":
    case "false":
      return [argument.value];
    case "array":
      return argument.value.flatMap(readArgument);
    default:
      return [];
  }
}
