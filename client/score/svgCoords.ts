import { drawingOf } from "./worldCoords.ts";

/**
 * A drawing's matrix to the screen should include what the page does to the elements around it, above all the
 * stage that carries the score along. Not every browser does so: what is missing is measured.
 */

/** Rounding of boxes, in px, is no difference. */
const TREMOR_PX = 0.5;

/** From an element's own coordinates to the window, in px; null for what is not drawn. */
export function screenMatrix(element: Element | null | undefined): DOMMatrix | null {
  const matrix = element instanceof SVGGraphicsElement ? element.getScreenCTM() : null;
  if (!element || !matrix) return null;
  const { dx, dy } = screenSpaceDelta(drawingOf(element));
  return new DOMMatrix().translateSelf(dx, dy).multiplySelf(matrix);
}

/** From one element's own coordinates to those of another; null for what is not drawn. */
export function matrixBetween(from: SVGGraphicsElement, to: SVGGraphicsElement): DOMMatrix | null {
  const [matrix, ground] = [from.getScreenCTM(), to.getScreenCTM()];
  return matrix && ground && DOMMatrix.fromMatrix(ground).inverse().multiply(DOMMatrix.fromMatrix(matrix));
}

/** The box of an element as it lies in the coordinates of another, its own transform included. */
export function boxWithin(element: SVGGraphicsElement, ground: SVGGraphicsElement): DOMRect {
  const { x, y, width, height } = element.getBBox();
  const matrix = matrixBetween(element, ground) ?? undefined;
  const corner = (left: number, top: number) => new DOMPoint(left, top).matrixTransform(matrix);
  return new DOMQuad(
    corner(x, y),
    corner(x + width, y),
    corner(x + width, y + height),
    corner(x, y + height),
  ).getBounds();
}

/** What to add to a point of the window that was worked out by the drawing's own matrix, in px. */
export function screenSpaceDelta(drawing: SVGSVGElement | null): {
  readonly dx: number;
  readonly dy: number;
} {
  const matrix = drawing?.getScreenCTM();
  if (!drawing || !matrix) return { dx: 0, dy: 0 };
  const box = drawing.getBoundingClientRect();
  const { x = 0, y = 0, width = 0, height = 0 } = drawing.viewBox.baseVal ?? {};
  // A view box of other proportions leaves room beside it: all, half or none of that lies before it. The number
  // goes through these along x first.
  const align = Math.max(0, drawing.preserveAspectRatio.baseVal.align - 2);
  const left = box.left + (width && (box.width - width * matrix.a) * ((align % 3) / 2));
  const top = box.top + (height && (box.height - height * matrix.d) * (Math.floor(align / 3) / 2));
  return {
    dx: seen(left - (matrix.a * x + matrix.e)),
    dy: seen(top - (matrix.d * y + matrix.f)),
  };
}

function seen(px: number): number {
  return Math.abs(px) < TREMOR_PX ? 0 : px;
}
