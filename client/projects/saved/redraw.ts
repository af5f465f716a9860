/*
 * Carries the changes found between two saves over to the elements on the screen. Removed elements
 * lose their cues and go first, then new and moved ones are put in place, and attributes are
 * altered last. Numbers refer to the former element list throughout; it is left as it is, so the
 * new list can be cut from it at the end.
 */
import { placeOfRaised } from "../../animation/raise.ts";
import { contentOf } from "../../animation/wrappers.ts";
import { unregisterSingleCue } from "../../engine/registerCue.ts";
import { getPagesBase } from "../../files/pageFiles.ts";
import { readyToJoin } from "../../score/drawing/joinDrawing.ts";
import { standsFor } from "../../score/drawing/portablePart.ts";
import { type DrawingSource, elementsOf } from "../../score/drawingSource.ts";
import { projectPath } from "../../state/project.ts";
import { alterElement } from "./alterElement.ts";
import type { AnyElement, DrawingChanges } from "./compareDrawings.ts";

/**
 * Takes away, puts in and changes what has been changed in the drawing's file. `parts` holds the new elements. Answers all
 * that the drawing has now, as `DrawingSource` holds them.
 */
export function redraw(
  drawing: Element,
  { file, elements }: DrawingSource,
  { altered, removed, placed, order }: DrawingChanges,
  parts: SVGSVGElement | null,
): readonly Element[] {
  // A copy, since `children` is live and would shrink as new elements are adopted out of `parts`,
  // shifting their numbers.
  const added = parts ? [...parts.children] : [];
  const find = (element: AnyElement) => ("from" in element ? elements[element.from]! : added[element.added]!);

  const gone = removed.flatMap(({ index }) => elementsOf(elements[index]!));
  for (const element of gone) unregisterSingleCue(element);
  for (const { index, parent } of removed) placeIn(elements[parent]!, elements[index]!).remove();
  if (parts) readyToJoin(parts, drawing, file.startsWith("pages/") ? getPagesBase() : projectPath(""), gone);
  // The order matters: an element may follow one that this loop has put in just before.
  for (const { element, parent, after } of placed)
    put(find(element), elements[parent]!, after && find(after));
  for (const { index, attributes } of altered) alterElement(elements[index] as SVGElement, attributes);
  return order.flatMap((part) =>
    "from" in part ? elements.slice(part.from, part.from + part.count) : elementsOf(added[part.added]!),
  );
}

function put(element: Element, parent: Element, after: Element | null): void {
  const node = parent.contains(element) ? placeIn(parent, element) : document.adoptNode(element);
  // Another node may hold the place of the one before; it counts only while connected, else that
  // element's own outermost wrapper does.
  const place = after && (placeOfRaised(after) ?? standsFor(after));
  if (place?.isConnected) place.after(node);
  else if (after) placeIn(parent, after).after(node);
  else contentOf(parent).prepend(node);
}

/** The element with what has been put around it to move it. */
function placeIn(parent: Element, element: Element): Element {
  const host = contentOf(parent);
  let place = element;
  // With content > wrapper > element this ends at the wrapper, so both move or go together; an
  // element directly in the content is its own place.
  while (place.parentElement && place.parentElement !== host) place = place.parentElement;
  return place;
}
