/** Units in which lines and letters have a fine size on a drawing at least as high, or as wide when it is upright. */
const FINE_HEIGHT = 500;

/** Drawing programs also count in millimetres: how many units of the drawing make one in which sounds are drawn. */
export function fineUnitOf(drawing: SVGSVGElement | null): number {
  const { width = 0, height = 0 } = drawing?.viewBox.baseVal ?? {};
  return Math.min(1, Math.min(width, height) / FINE_HEIGHT) || 1;
}
