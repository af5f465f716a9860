import { onRescaled } from "../../state/geometry.ts";
import { onRelocate, type Relocation } from "./relocate.ts";

/**
 * Where the playhead has landed last. What begins exactly there, as the first notes behind a rehearsal mark do, belongs
 * to the passage that is played from there, and is still to come.
 */
let landing: Pick<Relocation, "x" | "cause"> | null = null;

/** What has brought the playhead to this place; null where it has come by playing. */
export function landedBy(x: number): Relocation["cause"] | null {
  return landing?.x === x ? landing.cause : null;
}

onRelocate((relocation) => {
  landing = relocation;
});
onRescaled((factor) => {
  if (landing) landing = { ...landing, x: landing.x * factor };
});
