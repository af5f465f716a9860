import { SAME_PLACE } from "../../engine/crossing.ts";

/** Where the playhead was when it last looked at a note, and what sounds of it. */
export type GateState = "outside" | "inside" | "playing" | "fading";

export interface Span {
  /** World units. */
  readonly start: number;
  readonly length: number;
  /** So far before its end a note begins to fade, to be silent there. */
  readonly fade: number;
}

export interface GateLook {
  readonly playhead: number;
  readonly isReversed: boolean;
  /** The playhead has been put where it stands: a note that begins there is still to come. */
  readonly hasLanded: boolean;
  /** False where the playhead was put there, or nothing may sound: being in a note is then no entry. */
  readonly mayStart: boolean;
}

export interface GateAnswer {
  readonly state: GateState;
  readonly act?: "start" | "fade" | "stop";
}

/** A note plays while the playhead is in it. One that was never looked at is taken as it is found. */
export function lookAtGate(
  known: GateState | undefined,
  { start, length, fade }: Span,
  { playhead, isReversed, hasLanded, mayStart }: GateLook,
): GateAnswer {
  const first = isReversed ? start + length : start;
  const isToCome = hasLanded && Math.abs(playhead - first) < SAME_PLACE;
  const isInside = !isToCome && playhead >= start && playhead <= start + length;
  // A hand may have begun it while the playhead was inside.
  if (!isInside) return { state: "outside", ...(known && known !== "outside" && { act: "stop" }) };
  if (known === undefined || (known === "outside" && !mayStart)) return { state: "inside" };
  if (known === "outside") return { state: "playing", act: "start" };
  const left = isReversed ? playhead - start : start + length - playhead;
  return known === "playing" && fade > 0 && left <= fade
    ? { state: "fading", act: "fade" }
    : { state: known };
}
