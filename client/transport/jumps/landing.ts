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

/** Whether two places are one: a playhead that was sent to an edge stands on it, on every screen alike. */
export function isOnePlace(x: number, other: number): boolean {
  return Math.abs(x - other) <= referenceWidth() * PRECISION;
}

/** Ms for which a press goes on from the place to which the one before has led, though the music has left it. */
const GOES_ON_MS = 2000;
let landedAt = Number.NEGATIVE_INFINITY;

/** Where a performer's press has led just now. */
export function justLedTo(): number | null {
  const isPressed = landing?.cause === "mark" || landing?.cause === "room jump";
  return landing && isPressed && performance.now() - landedAt < GOES_ON_MS ? landing.x : null;
}

onRelocate((relocation) => {
  landing = relocation;
  landedAt = performance.now();
});
onRescaled((factor, shift) => {
  if (landing) landing = { ...landing, x: landing.x * factor + shift };
});
