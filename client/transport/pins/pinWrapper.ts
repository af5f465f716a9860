import { drawingOf } from "../../score/worldCoords.ts";

/**
 * A pin moves a group around its element, never the element itself, which keeps its own transforms, animations
 * and cues. A group with a transform marks what is not where it was drawn.
 */
export function wrapPinned(element: Element): SVGGElement {
  const wrapper = document.createElementNS("http://www.w3.org/2000/svg", "g");
  wrapper.classList.add("pin-wrapper");
  element.replaceWith(wrapper);
  wrapper.append(element);
  return wrapper;
}

/** At an edge of the window an element may stand beyond the drawing's own edge, where it would be cut off. */
export function showBeyondDrawing(element: Element): void {
  drawingOf(element)?.setAttribute("overflow", "visible");
}

export function unwrapPinned(wrapper: Element): void {
  wrapper.replaceWith(...wrapper.childNodes);
}

/** Whether a pin holds the element, or what it stands in, away from where it was drawn. */
export function isPinnedAway(element: Element): boolean {
  return element.closest(".pin-wrapper[transform]") !== null;
}
