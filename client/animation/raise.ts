import { scopeOf } from "../state/cueScope.ts";

/** Where raised elements stand in their drawing's own order. */
const places = new WeakMap<Element, Comment>();

/** Draws an element on top of its neighbours, so that hands can take it all over. */
export function raise(element: SVGGraphicsElement): void {
  const { style, parentElement } = element;
  const before = style.pointerEvents;
  style.pointerEvents = "all";
  scopeOf(element).add(() => {
    style.pointerEvents = before;
  });
  if (!places.has(element)) {
    const place = document.createComment("");
    element.before(place);
    places.set(element, place);
  }
  parentElement?.append(element);
}

/** What stands in a raised element's own place; undefined for any other. */
export const placeOfRaised = (element: Element): ChildNode | undefined => places.get(element);
