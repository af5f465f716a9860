/*
 * Keeps one message for each knob, the latest that the memory accepted, and lists them for
 * newcomers.
 */
import { knobOf } from "../../../common/knobOf.ts";
import type { MessageFields } from "../../../common/messages.ts";
import { RoomMemory } from "../shared/roomMemory.ts";

type Heard = MessageFields<"osc_values">["heard"][number];

/** Remembers where the knobs of outside software stand, for pages that open later. */
export function rememberHeard() {
  const heard = new RoomMemory<Heard>();
  const tooMuch = new Set<string>();
  return {
    note(message: Heard, device: string): void {
      const knob = knobOf(message);
      // `set` runs before `tooMuch` is asked, so a device that was warned of can still update its
      // knobs; the warning comes once for each device.
      if (knob === null || heard.set(knob, message, device) || tooMuch.has(device)) return;
      tooMuch.add(device);
      console.warn(`[OSC] ${device} sends more values than pages that open later can be told of.`);
    },
    all: (): readonly Heard[] => Array.from(heard, ([, message]) => message),
  };
}
