import { browserTraits } from "./browserTraits.ts";

/** From an element's own coordinates to the window, in px, on a hidden layer as well; null for what is in no drawing. */
export function drawnMatrix(element: SVGGraphicsElement): DOMMatrix | null {
  const asked = element.getScreenCTM();
  const matrix = asked && DOMMatrix.fromMatrix(asked);
  if (!matrix || !browserTraits().forgetsHiddenTransforms || element.getClientRects().length > 0)
    return matrix;
  const { parentElement } = element;
  const ground = parentElement instanceof SVGGraphicsElement ? drawnMatrix(parentElement) : null;
  return ground?.multiply(new DOMMatrix(getComputedStyle(element).transform)) ?? matrix;
}

/** From one element's own coordinates to those of another; null for what is in no drawing. */
export function matrixBetween(from: SVGGraphicsElement, to: SVGGraphicsElement): DOMMatrix | null {
  return matricesTo(to)(from);
}

/** Answers how to get from an element's coordinates to those of `ground`, which is looked at once for all elements. */
export function matricesTo(ground: SVGGraphicsElement): (element: SVGGraphicsElement) => DOMMatrix | null {
  const back = drawnMatrix(ground)?.inverse();
  return (element) => (back && drawnMatrix(element)?.preMultiplySelf(back)) ?? null;
}
