import { createSocket, type RemoteInfo, type Socket } from "node:dgram";
import { once } from "node:events";
import { fromBuffer, type OscArgOutputOrArray, type OscPacketOutput, timetagToDate } from "osc-min";
import type { OscPacket } from "../../common/oscPacket.ts";
import { hearInTurns } from "../room/door/hearInTurns.ts";
import type { OscDestination } from "../settings/settings.ts";
import { openOscOutput } from "./oscOutput.ts";
import { watchSenders } from "./senders.ts";

export interface IncomingOsc {
  readonly address: string;
  readonly args: (number | string | boolean)[];
}

/** `device`: the network address that it came from. */
type HearOsc = (message: IncomingOsc, device: string) => void;

/** How many addresses are remembered: anybody can write any on a packet. */
const MOST_STRANGERS = 100;
/** Some software sends ahead, for an even beat. Whose clock differs by more than this, in ms, is heard at once. */
const LONGEST_AHEAD = 5000;
const TRY_AGAIN_MS = 2000;

export interface OscPort {
  /** One packet for each destination, at once. */
  send(packet: OscPacket): void;
  sendTo(destinations: readonly OscDestination[]): Promise<void>;
  /** Hears on this port from now on. Rejects when it cannot be opened; then the old one stays. */
  listen(port: number): Promise<void>;
  /** Hears on this port from now on. Where another program has it, that begins as soon as the other lets go of it. */
  listenWhenFree(port: number): Promise<void>;
  /** The port it hears on; null while there is none. */
  listeningPort(): number | null;
  close(): void;
}

/** The UDP side of the room: what cues say to outside software, and what that says to the room. */
export function openOsc(hear: HearOsc): OscPort {
  const output = openOscOutput();
  let input: Socket | null = null;
  /** Runs while another program has the port. */
  let search: ReturnType<typeof setInterval> | undefined;
  /** The addresses of devices that send something else, each named in the log once. */
  const strangers = new Set<string>();

  const senders = watchSenders();
  /** A bundle may hold thousands of messages. */
  const inTurn = hearInTurns({ pause() {}, resume() {} });
  const waiting = new Set<ReturnType<typeof setTimeout>>();

  /** Each message of a packet at its time, bundles taken apart in order. */
  function hearPacket(packet: OscPacketOutput, device: string): void {
    if (packet.oscType === "bundle") {
      const hearAll = () => {
        for (const element of packet.elements) hearPacket(element, device);
      };
      const ahead = timetagToDate(packet.timetag).getTime() - Date.now();
      if (ahead <= 0 || ahead > LONGEST_AHEAD) {
        hearAll();
        return;
      }
      const timer = setTimeout(() => {
        waiting.delete(timer);
        hearAll();
      }, ahead);
      waiting.add(timer);
      return;
    }
    const args = packet.args.flatMap(readArgument);
    // "Not a number" and infinity say nothing: what they are meant for stays as it is.
    const isSound = args.every((value) => typeof value !== "number" || Number.isFinite(value));
    if (isSound) inTurn(() => hear({ address: packet.address, args }, device));
  }

  function receive(packet: Buffer, { address }: RemoteInfo): void {
    if (!senders.isHeard(address)) return;
    try {
      const said = fromBuffer(packet);
      senders.heard(address, packet.length, messagesIn(said));
      hearPacket(said, address);
    } catch (error) {
      if (!strangers.has(address) && strangers.size < MOST_STRANGERS) {
        strangers.add(address);
        const reason = error instanceof Error ? error.message : error;
        console.warn(`[OSC] ${address} sends packets that are no OSC. They are passed over:`, reason);
      }
    }
  }

  async function listen(port: number): Promise<void> {
    const next = createSocket("udp4");
    next.bind(port);
    await once(next, "listening").catch((error) => {
      next.close();
      throw error;
    });
    next.on("error", (error) => console.warn("[OSC] Listening failed:", error.message));
    next.on("message", (packet, sender) => inTurn(() => receive(packet, sender)));
    clearInterval(search);
    input?.close();
    input = next;
  }

  return {
    send: output.send,
    sendTo: output.sendTo,
    listen,

    async listenWhenFree(port) {
      await listen(port).catch((error: Error) => {
        console.warn(
          `[OSC] Port ${port} cannot be opened, so nothing is heard from outside: ${error.message}`,
        );
        const tryAgain = () =>
          listen(port).then(
            () => console.log(`[OSC] Port ${port} is free again, and heard.`),
            () => {},
          );
        search = setInterval(tryAgain, TRY_AGAIN_MS);
      });
    },

    listeningPort: () => input?.address().port ?? null,

    close() {
      output.close();
      clearInterval(search);
      for (const timer of waiting) clearTimeout(timer);
      input?.close();
      input = null;
    },
  };
}

function messagesIn(packet: OscPacketOutput): number {
  if (packet.oscType === "message") return 1;
  return packet.elements.reduce((sum, element) => sum + messagesIn(element), 0);
}

/** Numbers, texts, true and false; outside software has no use of its own for the other types here. */
function readArgument(argument: OscArgOutputOrArray): (number | string | boolean)[] {
  switch (argument.type) {
    case "integer":
    case "float":
    case "double":
    case "string":
    case "symbol":
    case "true":
    case "false":
      return [argument.value];
    case "bigint":
      return [Number(argument.value)];
    case "array":
      return argument.value.flatMap(readArgument);
    default:
      return [];
  }
}
