import type { MessageFields } from "../../../common/messages.ts";
import { RoomMemory } from "../shared/roomMemory.ts";

type Heard = MessageFields<"osc_values">["heard"][number];

/** Remembers where the knobs of outside software stand, for pages that open later. */
export function rememberHeard() {
  const heard = new RoomMemory<Heard>();
  const tooMuch = new Set<string>();
  return {
    note(message: Heard, device: string): void {
      const { address, args } = message;
      // This address serves every parameter of every cue, and names them in its first two arguments.
      const key = address === "/velmora/set" ? [address, ...args.slice(0, 2)].join(" ") : address;
      // A bang has no value: it has been.
      if (args.length === 0 || heard.set(key, message, device) || tooMuch.has(device)) return;
      tooMuch.add(device);
      console.warn(`[OSC] ${device} sends more values than pages that open later can be told of.`);
    },
    all: (): readonly Heard[] => Array.from(heard, ([, message]) => message),
  };
}
