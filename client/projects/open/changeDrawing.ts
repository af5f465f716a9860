import { carryOn } from "../../animation/carryOn.ts";
import { allAnimations } from "../../animation/registry.ts";
import { contentOf, hasNewCentre } from "../../animation/wrappers.ts";
import { cueTextOf } from "../../engine/cueText.ts";
import { registerCues, unregisterSingleCue } from "../../engine/registerCue.ts";
import { getPagesBase } from "../../files/pageFiles.ts";
import { readyToJoin } from "../../score/drawing/joinDrawing.ts";
import { type DrawingSource, elementsOf, noteSavedText } from "../../score/drawingSource.ts";
import { showAsDrawn } from "../../score/layerFilter.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { patternGroupOf } from "../../score/macros/preProcessPattern.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { parseScore } from "../../score/parseScore.ts";
import { projectPath } from "../../state/project.ts";
import { alterElement } from "./alterElement.ts";
import type { AlteredElement, AnyElement, DrawingChanges } from "./compareDrawings.ts";
import { rewriteCue } from "./rewriteCue.ts";
import { rewriteElements, shownFor } from "./rewriteElements.ts";

/** A block is shown wherever the drawing says so, and what stands in a pattern may have been copied into a shape. */
const COPIED = '[id^="reuse("], [id^="use("], pattern';
/** A shape out of another file. */
const LINKED = 'use:not([*|href^="#"])';
const EXPANDED = /\b(?:propagate|drag)\s*\(|\bdrag-/;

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
  const elementAt = (index: number) => source.elements[index]!;
  const moved = [
    ...altered.filter(isRedrawn).map(({ index }) => index),
    ...removed.map(({ index }) => index),
    ...placed.flatMap(({ element }) => ("from" in element ? element.from : [])),
  ].map(elementAt);
  const parents = [...removed, ...placed].map(({ parent }) => elementAt(parent));
  const parts = changes.added ? parseScore(changes.added) : null;
  const isBeyond =
    altered.some((element) => element.index === 0 && isRedrawn(element)) ||
    shown.some((elements) => elements.length === 0) ||
    [...moved, ...parents].some(
      (each) => !drawing.contains(each) || each.closest(COPIED) || patternGroupOf(each),
    ) ||
    parts?.querySelector(`${COPIED}, ${LINKED}`);
  if (isBeyond) return null;

  const added = parts ? [...parts.children] : [];
  const filterLayers = showAsDrawn(drawing);
  const groups = new Set(parents.flatMap((each) => each.closest("[data-velmora-propagate-id]") ?? []));
  const gone = removed.flatMap(({ index }) => elementsOf(elementAt(index)));
  for (const element of gone) unregisterSingleCue(element);
  for (const { index, parent } of removed) placeIn(elementAt(parent), elementAt(index)).remove();
  if (parts) {
    const address = source.file.startsWith("pages/") ? getPagesBase() : projectPath("");
    readyToJoin(parts, drawing, address, gone);
  }
  for (const { element, parent, after } of placed)
    put(find(element), elementAt(parent), after && find(after));
  for (const { index, attributes } of altered)
    alterElement(elementAt(index) as SVGElement, attributes, drawing);

  const elements = order.flatMap((part) =>
    "from" in part
      ? source.elements.slice(part.from, part.from + part.count)
      : elementsOf(added[part.added]!),
  );
  const saved = noteSavedText(drawing, source, changes.text, elements);
  if (EXPANDED.test(changes.added)) await expandDrawing(drawing);
  registerCues(added.flatMap(elementsOf).filter(cueTextOf));
  await rewriteElements(drawing, altered, shown);
  for (const group of groups) if (group.isConnected) await rewriteCue(group, writtenCue(group));
  filterLayers();
  for (const element of [...moved, ...added]) tellMoved({ element, isRestored: true });
  // What turns or grows does so about its new middle.
  for (const el of new Set(allAnimations().map((animation) => animation.el)))
    if (
      el instanceof SVGGraphicsElement &&
      [...moved, ...added].some((each) => el.contains(each)) &&
      hasNewCentre(el)
    )
      await carryOn(el, () => registerCues([el]));
  return saved;

  function find(element: AnyElement): Element {
    return "from" in element ? elementAt(element.from) : added[element.added]!;
  }
}

/** Beside its cues, and what drawing programs note for themselves. */
function isRedrawn({ attributes }: AlteredElement): boolean {
  return attributes.some(({ name }) => !/^(?:inkscape|sodipodi):/.test(name));
}

function put(element: Element, parent: Element, after: Element | null): void {
  const node = parent.contains(element) ? placeIn(parent, element) : document.adoptNode(element);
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
