import { geometry } from "../state/geometry.ts";

/**
 * Whether the browser draws the element now. What stands in a hidden layer, in `defs`, a symbol or a clip path has a
 * box and a matrix like anything else, but no place on the screen: it neither fires nor sounds. What is faint, or
 * waits to fade in, is drawn. Reads one thing of layout.
 */
export function isRendered(element: Element): boolean {
  return element.getClientRects().length > 0 || isBehindStartScreen(element);
}

/** A score plays on there, with all that it shows. */
function isBehindStartScreen(element: Element): boolean {
  const { scoreContainer } = geometry;
  return scoreContainer?.contains(element) === true && scoreContainer.getClientRects().length === 0;
}

/** True for titles, gradients, flowed text and the like: no browser gives them a place in a drawing. */
export function isPlaceless(element: Element): boolean {
  return !(element instanceof SVGGraphicsElement) && !isRendered(element);
}
