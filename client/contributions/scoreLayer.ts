import { unitsPerDrawingUnit } from "../score/worldCoords.ts";
import { onRescaled, scoreDrawing } from "../state/geometry.ts";
import { onProject } from "../state/projectLife.ts";
import { element } from "../ui/element.ts";

/**
 * Holds what contributions show over the score's drawing. It moves and scales with the drawing, and outlives it: a
 * score that has been saved anew gets the layer back, with all that is in it. Inside, `inWorldUnits` sets places and
 * sizes that are right at every zoom.
 */
export const scoreLayer = element("div", { id: "velmora-annotations-layer-score" });

/** A length for the style of something in the layer. */
export function inWorldUnits(length: number): string {
  return `calc(var(--world-unit) * ${length})`;
}

function attach(): void {
  const drawing = scoreDrawing();
  drawing?.parentElement?.append(scoreLayer);
  scoreLayer.style.setProperty("--world-unit", `calc(var(--drawing-unit) / ${unitsPerDrawingUnit(drawing)})`);
}

onProject("drawn", attach);
onRescaled(attach);
