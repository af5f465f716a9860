import type { MessageFields } from "../../../common/messages.ts";
import { hasRoomFor } from "../../hasRoomFor.ts";

type Heard = MessageFields<"osc_values">["heard"][number];

/** Remembers where the knobs of outside software stand, for pages that open later. */
export function rememberHeard() {
  const heard = new Map<string, Heard>();
  return {
    note(message: Heard): void {
      const { address, args } = message;
      // This address serves every parameter of every cue, and names them in its first two arguments.
      const key = address === "/velmora/set" ? [address, ...args.slice(0, 2)].join(" ") : address;
      // A bang has no value: it has been.
      if (args.length > 0 && hasRoomFor(heard, key)) heard.set(key, message);
    },
    all: (): readonly Heard[] => [...heard.values()],
  };
}
