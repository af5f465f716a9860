import { boxUnder } from "./boxes/boxAround.ts";
import { boxOf } from "./boxes/boxOf.ts";
import { browserTraits } from "./boxes/browserTraits.ts";
import { drawnMatrix, matrixBetween } from "./boxes/drawnMatrix.ts";
import { isRendered } from "./isRendered.ts";
import { drawingOf } from "./worldCoords.ts";

/**
 * A drawing's matrix to the screen should include what the page does to the elements around it, above all the
 * stage that carries the score along. Not every browser does so: what is missing is measured.
 */

/** Rounding of boxes, in px, is no difference. */
const TREMOR_PX = 0.5;

/** From an element's own coordinates to the window, in px; null for what is not drawn. */
export function screenMatrix(element: Element | null | undefined): DOMMatrix | null {
  const matrix = element instanceof SVGGraphicsElement ? drawnMatrix(element) : null;
  if (!element || !matrix) return null;
  const { dx, dy } = screenSpaceDelta(drawingOf(element));
  return new DOMMatrix().translateSelf(dx, dy).multiplySelf(matrix);
}

/** The box of an element as it lies in the coordinates of another, its own transform included. */
export function boxWithin(element: SVGGraphicsElement, ground: SVGGraphicsElement): DOMRect {
  return boxUnder(boxOf(element), matrixBetween(element, ground) ?? new DOMMatrix());
}

/**
 * The box of an element on the screen, in px, without its strokes; empty while it is not shown. For what must happen on
 * all screens alike: browsers' own differ, also by whole shapes where something stands askew.
 */
export function boxOnScreen(element: Element): DOMRect {
  if (!(element instanceof SVGGraphicsElement)) return element.getBoundingClientRect();
  if (element.getClientRects().length === 0 || !isRendered(element)) return new DOMRect();
  const isSure = element.childElementCount === 0 && !browserTraits().countsStrokes;
  const matrix = isSure ? null : screenMatrix(element);
  return matrix ? boxUnder(boxOf(element), matrix) : element.getBoundingClientRect();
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
  // Room beside a view box of other proportions: all, half or none of it lies before. The number goes along x first.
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
