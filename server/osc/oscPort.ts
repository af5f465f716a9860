import { createSocket, type Socket } from "node:dgram";
import { lookup } from "node:dns/promises";
import { once } from "node:events";
import { fromBuffer, type OscArgOutputOrArray, type OscPacketOutput, toBuffer } from "osc-min";
import type { OscPacket } from "../../common/oscPacket.ts";

export interface OscDestination {
  readonly host: string;
  readonly port: number;
}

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
  const output = createSocket("udp4");
  output.on("error", (error) => console.warn("[OSC] Sending failed:", error.message));
  output.unref();
  let input: Socket | null = null;
  let places: readonly { address: string; port: number }[] = [];

  return {
    send({ address, args }) {
      const packet = toBuffer({
        address,
        args: args.map((value) =>
          typeof value === "string" ? { type: "string", value } : { type: "float", value },
        ),
      });
      for (const place of places) {
        output.send(packet, place.port, place.address, (error) => {
          if (error)
            console.warn(`[OSC] ${address} did not reach ${place.address}:${place.port}:`, error.message);
        });
      }
    },

    // Names are looked up once: a look-up for each packet would let packets overtake each other.
    async sendTo(destinations) {
      const found = await Promise.all(
        destinations.map(async ({ host, port }) => {
          try {
            return [{ address: (await lookup(host, 4)).address, port }];
          } catch {
            console.warn(`[OSC] Nothing is sent to ${host}:${port}: no such machine.`);
            return [];
          }
        }),
      );
      places = found.flat();
    },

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
