import { onRescaled, referenceWidth } from "../../state/geometry.ts";
import { onRelocate, type Relocation } from "./relocate.ts";

/**
 * Where the playhead has landed last. What begins exactly there, as the first notes behind a rehearsal mark do, belongs
 * to the passage that is played from there, and is still to come.
 */
let landing: Pick<Relocation, "x" | "cause"> | null = null;

/** What has brought the playhead to this place; null where it has come by playing. */
export function landedBy(x: number): Relocation["cause"] | null {
  return landing && isOnePlace(landing.x, x) ? landing.cause : null;
}

/** Browsers keep the coordinates of a drawing to seven digits. */
const PRECISION = 2e-7;

/** A playhead that was sent to an edge stands on it, on every screen alike. */
export function isOnePlace(x: number, other: number): boolean {
  return Math.abs(x - other) <= referenceWidth() * PRECISION;
}

onRelocate((relocation) => {
  landing = relocation;
});
onRescaled((factor, shift) => {
  if (landing) landing = { ...landing, x: landing.x * factor + shift };
});
