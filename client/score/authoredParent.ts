/** Groups of these classes are put around an element to move it, and belong to nobody's drawing. */
const WRAPPER = /(?:^|\s)velmora-anim/;
/** The class of the outermost group of these: it carries the element along a path. */
export const CARRIAGE = "velmora-o2p-anim";

export function isWrapper(element: Element): boolean {
  return WRAPPER.test(element.getAttribute("class") ?? "");
}

const isMover = (element: Element) => isWrapper(element) || element.classList.contains(CARRIAGE);

/** What holds the element in the drawing, whatever moves it by now. */
export function authoredParent(element: Element): Element | null {
  let parent = element.parentElement;
  while (parent && isMover(parent)) parent = parent.parentElement;
  return parent;
}

/** Whether a group has only been put around an element: a pin holds its own by one, too. */
const isAround = (element: Element) => isMover(element) || element.classList.contains("pin-wrapper");

/** What the element holds in the drawing. */
export function authoredChildren(element: Element): Element[] {
  return [...element.children].flatMap(drawnIn);
}

/** The element itself, or what it has been put around to move it. */
export function drawnIn(element: Element): Element[] {
  return isAround(element) ? authoredChildren(element) : [element];
}

/** The element with all that has been put around it alone. */
export function withMovers(element: Element): Element {
  const { parentElement } = element;
  const isAlone = parentElement && isAround(parentElement) && parentElement.childElementCount === 1;
  return isAlone ? withMovers(parentElement) : element;
}
