import { RoomMemory } from "../shared/roomMemory.ts";
import type { Position, Transport } from "./transport.ts";

/** Whoever goes this near to the score's beginning, in world units, begins it anew. */
const AT_THE_START = 1;

/**
 * How often the room has been through its speed markers and repeating jumps. Every page meets each of them by
 * itself, and a newcomer has met none: all go by the room's count.
 */
export function countPasses() {
  const speeds = new RoomMemory<number>();
  const jumps = new RoomMemory<number>();

  return {
    /** Whether this is the first word of a pass, however late it comes. */
    isNewSpeed(cue: string, pass: number, device: string): boolean {
      if (pass <= (speeds.get(cue) ?? 0)) return false;
      speeds.set(cue, pass, device);
      return true;
    },

    noteJumps(passes: object, device: string): void {
      for (const [uid, pass] of Object.entries(passes)) {
        if (typeof pass === "number") jumps.set(uid, Math.max(pass, jumps.get(uid) ?? 0), device);
      }
    },

    /** Whoever goes elsewhere has the repeats there before them again; a cue that jumps goes on counting. */
    moveTo({ playheadX, elapsedTime }: Position, { scoreWidth, reversed }: Transport, isCue: boolean): void {
      if (!isCue) jumps.clear();
      const passed = reversed ? scoreWidth - playheadX : playheadX;
      if (elapsedTime === 0 || passed <= AT_THE_START) speeds.clear();
    },

    current: () => ({ speedPasses: Object.fromEntries(speeds), jumpPasses: Object.fromEntries(jumps) }),
  };
}
