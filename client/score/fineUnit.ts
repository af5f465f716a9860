import { drawingOf, svgLocalMatrix } from "./worldCoords.ts";

/** Units in which lines and letters have a fine size on a drawing at least as high, or as wide when it is upright. */
const FINE_HEIGHT = 500;

/** Drawing programs also count in millimetres: how many units of the drawing make one for lines and letters. */
export function fineUnitOf(drawing: SVGSVGElement | null): number {
  const { width = 0, height = 0 } = drawing?.viewBox.baseVal ?? {};
  return Math.min(1, Math.min(width, height) / FINE_HEIGHT) || 1;
}

/** The fine unit as an element counts: programs scale whole layers, too. */
export function fineUnitIn(element: Element): number {
  const matrix = svgLocalMatrix(element);
  const scale = matrix ? Math.hypot(matrix.a, matrix.b) : 1;
  return Number((fineUnitOf(drawingOf(element)) / (scale || 1)).toPrecision(3));
}
