import type { Member } from "../people/company.ts";

/** A message that is older than this when it comes was held up on the way, or by a device that slept. */
const LATE_MS = 1000;

/** Instants are ms of the server's monotonic clock. */
interface Move {
  /** Null for the room itself, as at the end of a rest. */
  readonly by: Member | null;
  /** When the server heard of it. */
  readonly at: number;
  /** When it was done on that page. */
  readonly meant: number;
}

/** Remembers who has moved the room, and when, to tell what comes too late to move it. */
export function followMoves() {
  let last: Move = { by: null, at: 0, meant: 0 };
  /** The last move by anybody else. */
  let other = last;

  return {
    lastAt: () => last.at,

    note(by: Member | null, meant?: number | null): void {
      if (last.by !== by) other = last;
      const at = performance.now();
      last = { by, at, meant: meant ?? at };
    },

    /** Whether this was done long ago, and the room has been taken elsewhere since: by others, or by the same device. */
    isOvertaken(meant: number | null | undefined, from: Member): boolean {
      if (typeof meant !== "number" || performance.now() - meant < LATE_MS) return false;
      return last.by === from ? last.meant > meant || other.at > meant : last.at > meant;
    },
  };
}
