import { type Edges, isInside } from "../../engine/crossing.ts";

/** Where the playhead was when it last looked at a note, and what sounds of it. */
export type GateState = "outside" | "inside" | "playing" | "fading";

export interface GateAnswer {
  readonly state: GateState;
  readonly act?: "start" | "fade" | "stop";
}

/**
 * A note plays while the playhead is in it, and begins to `fade` so far before its end, in world units, to be silent there. One
 * that was never looked at is taken as it is found. Where the playhead was put there, or nothing may sound, none `mayStart`:
 * being in a note is then no entry.
 */
export function lookAtGate(
  known: GateState | undefined,
  edges: Edges,
  { fade, mayStart }: { readonly fade: number; readonly mayStart: boolean },
): GateAnswer {
  // A hand may have begun it while the playhead was inside.
  if (!isInside(edges)) return { state: "outside", ...(known && known !== "outside" && { act: "stop" }) };
  if (known === undefined || (known === "outside" && !mayStart)) return { state: "inside" };
  if (known === "outside") return { state: "playing", act: "start" };
  return known === "playing" && fade > 0 && edges.trailing <= fade
    ? { state: "fading", act: "fade" }
    : { state: known };
}
