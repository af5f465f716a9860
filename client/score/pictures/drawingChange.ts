import { CARRIAGE, isWrapper } from "../authoredParent.ts";

/** Marks what stays a shape while pictures show the rest. Its value is the visibility that it has from its group. */
export const SHAPE = "data-velmora-shape";

export function markShapes(drawing: Element, shapes: readonly Element[]): void {
  for (const element of drawing.querySelectorAll(`[${SHAPE}]`)) element.removeAttribute(SHAPE);
  const seen = shapes.map((element) => {
    const isSetByCue = element instanceof SVGElement && element.style.visibility !== "";
    return getComputedStyle((isSetByCue && element.parentElement) || element).visibility;
  });
  for (const [index, element] of shapes.entries()) element.setAttribute(SHAPE, seen[index]!);
}

/** What a drawing's own element says of its size and its place on the page, which its pictures follow. */
const SIZES = /(?:--[\w-]+|display|width|height|vertical-align|touch-action|cursor)\s*:[^;]*;?/g;

/** Whether a change of the drawing reaches into its pictures, given the last element that they show. */
export function isInPictures(change: MutationRecord, drawing: Element, last: Element): boolean {
  const { target, type, attributeName } = change;
  const element = target instanceof Element ? target : target.parentElement;
  if (!element || element.closest(`[${SHAPE}]`) || isCarrier(element)) return false;
  if (type === "attributes") {
    if (attributeName === "id" || attributeName?.startsWith("data-")) return false;
    if (target !== drawing || attributeName !== "style") return true;
    return lookOf(change.oldValue) !== lookOf(drawing.getAttribute("style"));
  }
  if (type === "characterData") return true;
  return (
    [...change.removedNodes].some(isDrawn) || [...change.addedNodes].some((node) => !isOnTop(node, last))
  );
}

const lookOf = (style: string | null) => style?.replaceAll(SIZES, "").trim() ?? "";

/** Whether a group is the page's own: lively elements are put into such groups, and out of them. */
function isCarrier(element: Element): boolean {
  return isWrapper(element) || element.classList.contains(CARRIAGE);
}

function isDrawn(node: Node): boolean {
  return node instanceof Element && !node.hasAttribute(SHAPE) && !isCarrier(node);
}

/** Whether a node comes in above all pictures: there it is simply shown. */
function isOnTop(node: Node, last: Element): boolean {
  if (!isDrawn(node)) return true;
  const isLater = last.compareDocumentPosition(node) & Node.DOCUMENT_POSITION_FOLLOWING;
  if (!isLater || (node as Element).localName === "style") return false;
  (node as Element).setAttribute(SHAPE, "visible");
  return true;
}
