import { drawnIn, withMovers } from "../score/authoredParent.ts";
import { scopeOf } from "../state/cueScope.ts";

/** Where raised elements stand in their drawing's own order. */
const places = new WeakMap<Element, Comment>();

/** Draws an element above its neighbours, so that hands can take it all over, until its cues go. */
export function raise(element: SVGGraphicsElement): void {
  if (places.has(element)) return;
  const { style } = element;
  const before = style.pointerEvents;
  style.pointerEvents = "all";
  const place = document.createComment("");
  const whole = withMovers(element);
  whole.before(place);
  whole.parentNode?.insertBefore(whole, nextRaised(place));
  places.set(element, place);
  scopeOf(element).add(() => {
    style.pointerEvents = before;
    places.delete(element);
    place.replaceWith(...(element.isConnected ? [withMovers(element)] : []));
  });
}

/** Raised ones lie above each other as they were drawn, whichever was raised last. */
function nextRaised(place: Comment): Element | null {
  let next: Element | null = null;
  for (let at = place.parentElement?.lastElementChild; at; at = at.previousElementSibling) {
    const other = places.get(drawnIn(at)[0] ?? at);
    if (!other || !(place.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING)) break;
    next = at;
  }
  return next;
}

/** What stands in a raised element's own place; undefined for any other. */
export const placeOfRaised = (element: Element): ChildNode | undefined => places.get(element);
