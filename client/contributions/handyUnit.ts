import { fineUnitOf } from "../score/fineUnit.ts";
import { unitsPerDrawingUnit } from "../score/worldCoords.ts";
import { onRescaled, scoreDrawing } from "../state/geometry.ts";
import { onProject } from "../state/projectLife.ts";

/**
 * Scores count in pixels or in millimetres. Lines, letters and what a hand takes hold of are drawn in a unit that is
 * as handy on each of them; what a list keeps is in world units.
 */
let unit = 1;
let inDrawing = 1;

/** Below this, in fine units, a drawing counts in something coarser than pixels. */
const COARSE = 0.5;

/** World units for one handy unit: 1 on most scores. */
export const handyUnit = (): number => unit;

/** Units of the drawing for one handy unit. */
export const handyUnitOfDrawing = (): number => inDrawing;

export const inHandyUnits = (length: number): number => length / unit;

export function ofHandyUnits(length: number): number {
  // Without the crumbs of a division.
  return Number((length * unit).toPrecision(12));
}

function measure(): void {
  const drawing = scoreDrawing();
  const fine = fineUnitOf(drawing);
  inDrawing = fine < COARSE ? fine : 1;
  unit = inDrawing * unitsPerDrawingUnit(drawing);
}

// Before all who draw by it.
onProject("drawn", measure);
onRescaled(measure);
