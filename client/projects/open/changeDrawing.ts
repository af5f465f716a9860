import { contentOf } from "../../animation/wrappers.ts";
import { registerCues, unregisterSingleCue } from "../../engine/registerCue.ts";
import { type DrawingSource, elementsOf, noteSavedText } from "../../score/drawingSource.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { parseScore } from "../../score/parseScore.ts";
import type { AnyElement, DrawingChanges, PlacedElement } from "./compareDrawings.ts";
import { isDragged, isRewritten, rewriteElements, shownFor } from "./rewriteElements.ts";

/** What needs nothing but to stand in the drawing. */
const PLAIN = "g, path, circle, rect, ellipse, line, polyline, polygon, text, tspan, title";
const MACRO = /^\s*(?:propagate|reuse|use)\s*\(/;
const REFERENCE = /url\(|href=/;

/**
 * Does to the drawing on the screen what somebody has done to its file, and leaves all else there as it is. Answers the
 * file as it shows it by now; null, with nothing done, when there is more to it: then it has to be opened anew.
 */
export async function changeDrawing(
  drawing: Element,
  source: DrawingSource,
  changes: DrawingChanges,
): Promise<DrawingSource | null> {
  const { altered, removed, placed, order } = changes;
  const shown = altered.map((element) => shownFor(element, source, drawing));
  if (!altered.every(isRewritten) || shown.some((elements) => elements.length === 0)) return null;
  const added = changes.added ? [...parseScore(changes.added).children] : [];
  if (!added.every(isPlain) || !placed.every(isOnTop)) return null;

  for (const { index, parent } of removed) {
    const element = source.elements[index]!;
    for (const each of elementsOf(element)) unregisterSingleCue(each);
    placeIn(source.elements[parent]!, element).remove();
  }
  for (const { element, parent, after } of placed)
    put(find(element), source.elements[parent]!, after && find(after));

  const elements = order.flatMap((part) =>
    "from" in part
      ? source.elements.slice(part.from, part.from + part.count)
      : elementsOf(added[part.added]!),
  );
  const saved = noteSavedText(drawing, source, changes.text, elements);
  registerCues(added.flatMap(elementsOf).filter(writtenCue));
  await rewriteElements(drawing, altered, shown);
  return saved;

  function find(element: AnyElement): Element {
    return "from" in element ? source.elements[element.from]! : added[element.added]!;
  }
}

function put(element: Element, parent: Element, after: Element | null): void {
  const node = element.isConnected ? placeIn(parent, element) : document.adoptNode(element);
  if (after) placeIn(parent, after).after(node);
  else contentOf(parent).prepend(node);
}

/** The element with what has been put around it to move it. */
function placeIn(parent: Element, element: Element): Element {
  const host = contentOf(parent);
  let place = element;
  while (place.parentElement && place.parentElement !== host) place = place.parentElement;
  return place;
}

function isOnTop({ element, parent }: PlacedElement): boolean {
  return "added" in element && parent === 0;
}

const needsOpening = (text: string) => MACRO.test(text) || isDragged(text);

function isPlain(element: Element): boolean {
  return (
    !REFERENCE.test(element.outerHTML) &&
    elementsOf(element).every((each) => each.matches(PLAIN) && !needsOpening(writtenCue(each) || each.id))
  );
}
