import { within01 } from "../../../common/within01.ts";
/** The order in which a moving object visits its waypoints. Home, where it was drawn, is -1. */
export interface Leg {
  /** The waypoint at its end. */
  readonly index: number;
  /** 1 outwards, -1 back. */
  readonly direction: 1 | -1;
  /** Shares of the whole list, 0 at home and 1 at the last waypoint, at the two ends of the leg. */
  readonly from: number;
  readonly to: number;
}

export type JourneyMode = "once" | "loop" | "alternate";

/** The leg after another, or the first one; null once the journey is over. */
export function nextLeg(before: Leg | null, mode: JourneyMode, count: number): Leg | null {
  if (!before || before.index === -1) return legTo(0, 1, count);
  const next = before.index + before.direction;
  if (next < count && next >= 0) return legTo(next, before.direction, count);
  if (mode === "once") return null;
  // The return home goes straight from the last waypoint, or back over all of them.
  if (mode === "loop") return { index: -1, direction: -1, from: 1, to: 0 };
  return before.direction === 1 && count > 1 ? legTo(count - 2, -1, count) : legTo(-1, -1, count);
}

/** The leg on which an object is at a share of the whole list, and how far it is there. */
export function legForT(
  t: number,
  direction: number,
  mode: JourneyMode,
  count: number,
): { readonly leg: Leg; readonly progress: number } {
  const share = within01(t || 0);
  if (direction < 0 && mode === "loop")
    return { leg: { index: -1, direction: -1, from: 1, to: 0 }, progress: 1 - share };
  const along = share * count;
  if (direction >= 0) {
    const index = Math.min(count - 1, Math.floor(along));
    return { leg: legTo(index, 1, count), progress: along - index };
  }
  const index = Math.min(Math.floor(along) - 1, count - 2);
  return { leg: legTo(index, -1, count), progress: index + 2 - along };
}

function legTo(index: number, direction: 1 | -1, count: number): Leg {
  return { index, direction, from: (index + 1 - direction) / count, to: (index + 1) / count };
}
