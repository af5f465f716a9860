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

export function unwrapPinned(wrapper: Element): void {
  wrapper.replaceWith(...wrapper.childNodes);
}
