import { handyUnit } from "./handyUnit.ts";

/** Handy units: sounds that lie beside each other are easily brought in line. */
const GRID = 5;

export function toGrid(length: number): number {
  const step = GRID * handyUnit();
  // Without the crumbs of a division.
  return Number((Math.round(length / step) * step).toPrecision(12));
}
