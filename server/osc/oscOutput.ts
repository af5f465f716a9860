import { createSocket } from "node:dgram";
import { lookup } from "node:dns/promises";
import { isIP } from "node:net";
import { toBuffer } from "osc-min";
import type { OscPacket } from "../../common/oscPacket.ts";
import type { OscDestination } from "../settings/settings.ts";

/** The laptop with the sound software may come later than the server, or move to another address. */
const LOOK_AGAIN_MS = 10_000;

/** Sends what cues say to every destination. */
export function openOscOutput() {
  const socket = createSocket("udp4").unref();
  socket.on("error", (error) => console.warn("[OSC] Sending failed:", error.message));
  const unreached = new Set<string>();
  let destinations: readonly OscDestination[] = [];
  let places: readonly { readonly address: string; readonly port: number }[] = [];

  /** Logs the first failure of a place and passes over the rest until it is reached again. */
  function note({ host, port }: OscDestination, error: Error | null): void {
    const place = `${host}:${port}`;
    if (!error) {
      unreached.delete(place);
    } else if (!unreached.has(place)) {
      unreached.add(place);
      console.warn(`[OSC] ${place} cannot be reached:`, error.message);
    }
  }

  // Names are looked up ahead: a look-up for each packet would let packets overtake each other.
  async function locate(): Promise<void> {
    const wanted = destinations;
    const found = await Promise.all(
      wanted.map(async (destination) => {
        try {
          const { address } = await lookup(destination.host, 4);
          return [{ address, port: destination.port }];
        } catch (error) {
          note(destination, error as Error);
          return [];
        }
      }),
    );
    if (wanted === destinations) places = found.flat();
  }

  const looking = setInterval(() => {
    if (destinations.some(({ host }) => !isIP(host))) void locate();
  }, LOOK_AGAIN_MS).unref();

  return {
    send({ address, args }: OscPacket): void {
      const packet = toBuffer({
        address,
        args: args.map((value) =>
          typeof value === "string" ? { type: "string", value } : { type: "float", value },
        ),
      });
      for (const place of places) {
        socket.send(packet, place.port, place.address, (error) =>
          note({ host: place.address, port: place.port }, error),
        );
      }
    },

    sendTo(chosen: readonly OscDestination[]): Promise<void> {
      destinations = chosen;
      return locate();
    },

    close(): void {
      clearInterval(looking);
      socket.close();
    },
  };
}
