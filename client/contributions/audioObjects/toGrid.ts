import { inHandyUnits, ofHandyUnits } from "../handyUnit.ts";

/** Handy units: sounds that lie beside each other are easily brought in line. */
const GRID = 5;

export function toGrid(length: number): number {
  return ofHandyUnits(Math.round(inHandyUnits(length) / GRID) * GRID);
}
