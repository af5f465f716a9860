import { carryOn } from "../../animation/carryOn.ts";
import { allAnimations } from "../../animation/registry.ts";
import { hasNewCentre } from "../../animation/wrappers.ts";
import { cueTextOf } from "../../engine/cueText.ts";
import { registerCues } from "../../engine/registerCue.ts";
import { announceScan } from "../../engine/scanHooks.ts";
import { type DrawingSource, elementsOf, noteSavedText } from "../../score/drawingSource.ts";
import { showAsDrawn } from "../../score/layerFilter.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { patternGroupOf } from "../../score/macros/preProcessPattern.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { parseScore } from "../../score/parseScore.ts";
import { followAltered } from "./alterElement.ts";
import type { AlteredElement, DrawingChanges } from "./compareDrawings.ts";
import { redraw } from "./redraw.ts";
import { rewriteCue } from "./rewriteCue.ts";
import { rewriteElements, shownFor } from "./rewriteElements.ts";

/** A block is shown wherever the drawing says so, and what stands in a pattern may have been copied into a shape. */
const COPIED = '[id^="reuse("], [id^="use("], pattern';
/** A shape out of another file. */
const LINKED = 'use:not([*|href^="#"])';
const EXPANDED = /\b(?:propagate|drag)\s*\(|\bdrag-/;
const GROUP = "[data-velmora-propagate-id]";

/**
 * Does to the drawing on the screen what somebody has done to its file, and leaves all else there as it is. Answers the
 * file as it shows it by now; null, with nothing done, when there is more to it: then it has to be opened anew.
 */
export async function changeDrawing(
  drawing: Element,
  source: DrawingSource,
  changes: DrawingChanges,
): Promise<DrawingSource | null> {
  const { altered, removed, placed } = changes;
  const elementAt = (index: number) => source.elements[index]!;
  const shown = altered.map((element) => shownFor(element, source, drawing));
  const touched = [
    ...altered.filter(isRedrawn).map(({ index }) => index),
    ...removed.map(({ index }) => index),
    ...placed.flatMap(({ element }) => ("from" in element ? element.from : [])),
  ].map(elementAt);
  const parents = [...removed, ...placed].map(({ parent }) => elementAt(parent));
  const parts = changes.added ? parseScore(changes.added) : null;
  const isBeyond =
    touched.includes(drawing) ||
    shown.some((elements) => elements.length === 0) ||
    [...touched, ...parents].some(
      (each) => !drawing.contains(each) || each.closest(COPIED) || patternGroupOf(each),
    ) ||
    parts?.querySelector(`${COPIED}, ${LINKED}`);
  if (isBeyond) return null;

  const added = parts ? [...parts.children] : [];
  const groups = new Set(parents.flatMap((each) => each.closest(GROUP) ?? []));
  const filterLayers = showAsDrawn(drawing);
  return carryOn(drawing, async () => {
    const elements = redraw(drawing, source, changes, parts);
    const saved = noteSavedText(drawing, source, changes.text, elements);
    if (EXPANDED.test(changes.added)) await expandDrawing(drawing);
    registerCues(added.flatMap(elementsOf).filter(cueTextOf));
    for (const root of added) announceScan(root);
    await rewriteElements(drawing, altered, shown);
    followAltered(drawing, source, altered);
    for (const group of groups) if (group.isConnected) await rewriteCue(group, writtenCue(group));
    filterLayers();
    for (const element of [...touched, ...added]) tellMoved({ element, isRestored: true });
    turnAboutNewCentres([...touched, ...added]);
    return saved;
  });
}

/** Beside its cues, and what drawing programs note for themselves. */
function isRedrawn({ attributes }: AlteredElement): boolean {
  return attributes.some(({ name }) => !/^(?:inkscape|sodipodi):/.test(name));
}

/** What turns or grows does so about its own middle, wherever that is by now. */
function turnAboutNewCentres(drawn: readonly Element[]): void {
  const moving = new Set(allAnimations().map(({ el }) => el));
  registerCues(
    [...moving].filter(
      (el) => el instanceof SVGGraphicsElement && drawn.some((each) => el.contains(each)) && hasNewCentre(el),
    ),
  );
}
