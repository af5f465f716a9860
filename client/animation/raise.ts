import { withMovers } from "../score/authoredParent.ts";
import { scopeOf } from "../state/cueScope.ts";

/** Where raised elements stand in their drawing's own order. */
const places = new WeakMap<Element, Comment>();
/** The raised elements of each parent, in the order of the drawing. */
const raisedIn = new WeakMap<ParentNode, SVGGraphicsElement[]>();

/** Draws an element above its neighbours, so that hands can take it all over, until its cues go. */
export function raise(element: SVGGraphicsElement): void {
  if (places.has(element)) return;
  const { style } = element;
  const before = style.pointerEvents;
  style.pointerEvents = "all";
  const place = document.createComment("");
  const whole = withMovers(element);
  whole.before(place);
  const raised = joinRaised(element, place);
  places.set(element, place);
  scopeOf(element).add(() => {
    style.pointerEvents = before;
    places.delete(element);
    raised.splice(raised.indexOf(element), 1);
    place.replaceWith(...(element.isConnected ? [withMovers(element)] : []));
  });
}

/** Raised ones lie above each other as they were drawn, whichever was raised last. */
function joinRaised(element: SVGGraphicsElement, place: Comment): SVGGraphicsElement[] {
  const parent = place.parentNode!;
  const raised = raisedIn.get(parent) ?? [];
  raisedIn.set(parent, raised);
  const index = raised.findLastIndex((other) => isBefore(places.get(other)!, place)) + 1;
  const [below, above] = [raised[index - 1], raised[index]];
  raised.splice(index, 0, element);
  const whole = withMovers(element);
  if (above) withMovers(above).before(whole);
  else if (below) withMovers(below).after(whole);
  else parent.append(whole);
  return raised;
}

const isBefore = (one: Node, other: Node) =>
  (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;

/** What stands in a raised element's own place; undefined for any other. */
export const placeOfRaised = (element: Element): ChildNode | undefined => places.get(element);
