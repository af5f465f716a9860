/** Groups of these classes are put around an element to move it, and belong to nobody's drawing. */
const WRAPPER = /(?:^|\s)velmora-anim/;
/** The outermost of them carries it along a path. */
export const CARRIAGE = "velmora-o2p-anim";

export function isWrapper(element: Element): boolean {
  return WRAPPER.test(element.getAttribute("class") ?? "");
}

/** What holds the element in the drawing, whatever moves it by now. */
export function authoredParent(element: Element): Element | null {
  let parent = element.parentElement;
  while (parent && (isWrapper(parent) || parent.classList.contains(CARRIAGE))) parent = parent.parentElement;
  return parent;
}
