import type { Position, Transport } from "./transport.ts";

/** World units. Whoever goes this near to the score's beginning begins it anew. */
const AT_THE_START = 1;

/**
 * How often the room has been through its speed markers and repeating jumps. Every page meets each of them by
 * itself, and a newcomer has met none: all go by the room's count.
 */
export function countPasses() {
  const speeds = new Map<string, number>();
  const jumps = new Map<string, number>();

  return {
    /** Whether this crossing of a speed marker is the first word of it, however late it comes. */
    isNews(cue: string, pass: number): boolean {
      if (pass <= (speeds.get(cue) ?? 0)) return false;
      speeds.set(cue, pass);
      return true;
    },

    noteJumps(passes: object): void {
      for (const [uid, pass] of Object.entries(passes)) {
        if (typeof pass === "number") jumps.set(uid, Math.max(pass, jumps.get(uid) ?? 0));
      }
    },

    /** Somebody goes elsewhere, and has the repeats before them again. A cue that jumps tells its count after that. */
    moveTo({ playheadX, elapsedTime }: Position, { scoreWidth, reversed }: Transport): void {
      jumps.clear();
      const passed = reversed ? scoreWidth - playheadX : playheadX;
      if (elapsedTime === 0 || passed <= AT_THE_START) speeds.clear();
    },

    forget(): void {
      speeds.clear();
      jumps.clear();
    },

    current: () => ({ speedPasses: Object.fromEntries(speeds), jumpPasses: Object.fromEntries(jumps) }),
  };
}
