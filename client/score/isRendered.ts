import { geometry } from "../state/geometry.ts";

/**
 * Whether the browser draws the element now. What stands in a hidden layer, in `defs`, a symbol or a clip path has a
 * box and a matrix like anything else, but no place on the screen: it neither fires nor sounds. What is faint, or
 * waits to fade in, is drawn. Reads one thing of layout.
 */
export function isRendered(element: Element): boolean {
  // Not every browser says so of these by itself.
  if (element.closest("defs, symbol, clipPath, mask, marker, pattern")) return false;
  // Safari has places for what stands in a hidden group, and Chrome calls it visible.
  if (element.getClientRects().length > 0 && element.checkVisibility()) return true;
  const { scoreContainer } = geometry;
  // Behind the start screen nothing is drawn, and the score plays on.
  const isBehind = scoreContainer?.contains(element) && scoreContainer.getClientRects().length === 0;
  return isBehind === true && !isHiddenWithin(scoreContainer!, element);
}

function isHiddenWithin(container: Element, element: Element): boolean {
  for (let at: Element | null = element; at && at !== container; at = at.parentElement)
    if (getComputedStyle(at).display === "none") return true;
  return false;
}

/** True for titles, gradients, flowed text and the like: no browser gives them a place in a drawing. */
export function isPlaceless(element: Element): boolean {
  return !(element instanceof SVGGraphicsElement) && !isRendered(element);
}
