import { carryOn } from "../../animation/carryOn.ts";
import { cueTextOf, misspeltCueOf } from "../../engine/cueText.ts";
import { registerCues } from "../../engine/registerCue.ts";
import { announceScan } from "../../engine/scanHooks.ts";
import { type DrawingSource, elementsOf, noteSavedText } from "../../score/drawingSource.ts";
import { showAsDrawn } from "../../score/layerFilter.ts";
import { expandHere } from "../../score/macros/expandDrawing.ts";
import { patternGroupOf } from "../../score/macros/preProcessPattern.ts";
import { numberGroups } from "../../score/macros/preProcessPropagate.ts";
import { PROPAGATE_SELECTOR } from "../../score/macros/propagateSource.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { parseScore } from "../../score/parseScore.ts";
import { keepStanding } from "../../transport/room/standing.ts";
import { followAltered } from "./alterElement.ts";
import type { AlteredElement, DrawingChanges } from "./compareDrawings.ts";
import { redraw } from "./redraw.ts";
import { releaseReaders, untilLetGo } from "./releaseReaders.ts";
import { rewriteCues } from "./rewriteCue.ts";
import { followCues, nameElements, newCues, shownFor } from "./rewriteElements.ts";
import { keepNames, namesOf } from "./settleNames.ts";

/** A block is shown wherever the drawing says so, and what stands in a pattern may have been copied into a shape. */
const COPIED = '[id^="reuse("], [id^="use("], pattern';
/** A shape out of another file. */
const LINKED = 'use:not([*|href^="#"])';
const EXPANDED = /\b(?:propagate|drag)\s*\(|\bdrag-/;
const GROUP = `[data-velmora-propagate-id], ${PROPAGATE_SELECTOR}`;

/**
 * Does to the drawing on the screen what somebody has done to its file, and leaves all else there as it is. Answers the
 * file as it shows it by now; null, with nothing done, when there is more to it: then it has to be opened anew.
 */
export async function changeDrawing(
  drawing: Element,
  source: DrawingSource,
  changes: DrawingChanges,
  /** Called as its shapes have changed, before anybody sees them. */
  follow = () => {},
): Promise<DrawingSource | null> {
  const { altered, removed, placed } = changes;
  const elementAt = (index: number) => source.elements[index]!;
  const shown = altered.map((element) => shownFor(element, source, drawing));
  const moved = placed.flatMap(({ element }) => ("from" in element ? elementAt(element.from) : []));
  const touched = [
    ...altered.filter(isRedrawn).map(({ index }) => elementAt(index)),
    ...removed.map(({ index }) => elementAt(index)),
    ...moved,
  ];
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

  await untilLetGo(drawing, touched);
  const added = parts ? [...parts.children] : [];
  const isRegrouped =
    [...touched, ...added].some((each) => each.matches(GROUP) || each.querySelector(GROUP)) ||
    altered.some(({ cue, formerCue }) => isTemplate(cue) !== isTemplate(formerCue));
  const groups = new Set(parents.flatMap((each) => each.closest(GROUP) ?? []));
  // What its members have by chance is drawn from its name.
  for (const [at, { id, formerId }] of altered.entries())
    if (id !== formerId) for (const each of shown[at]!) if (each.matches(GROUP)) groups.add(each);
  const filterLayers = showAsDrawn(drawing);
  return carryOn(drawing, async () => {
    const cues = newCues(altered, shown);
    const renamed = shown.filter((_, at) => isCalledOtherwise(altered[at]!)).flat();
    const gone = removed.flatMap(({ index }) => elementsOf(elementAt(index)));
    const names = new Set([...renamed, ...gone].flatMap(namesOf));
    const settleNames = keepNames(drawing);
    const putBack = keepStanding();
    // A cue that is written otherwise concerns no other.
    const isDrawn = placed.length + removed.length > 0 || altered.some(isNamedOrRedrawn);
    const shaken = isDrawn ? releaseReaders(drawing, touched, parents) : () => [];
    const elements = redraw(drawing, source, changes, parts);
    follow();
    const saved = noteSavedText(drawing, source, changes.text, elements);
    nameElements(altered, shown);
    followAltered(drawing, source, altered);

    // Nothing waits until all cues are read: what sounds goes on by that.
    if (isRegrouped) for (const group of numberGroups(elements, cues)) groups.add(group);
    const handedOut = [...groups].filter((group) => group.isConnected);
    const rewriting = rewriteCues(
      new Map([...handedOut.map((group) => [group, writtenCue(group)] as const), ...cues]),
    );
    if (EXPANDED.test(changes.added)) expandHere(drawing);
    const due = new Set([...added.flatMap(elementsOf), ...shaken()].filter(carriesCue));
    for (const element of cues.keys()) due.delete(element);
    for (const element of due) if (handedOut.some((group) => group.contains(element))) due.delete(element);
    registerCues([...due]);
    putBack(due);
    for (const root of added) announceScan(root);
    await rewriting;
    followCues(cues);
    const read = new Set([...due, ...cues.keys()]);
    for (const element of read) for (const name of namesOf(element)) names.add(name);
    await settleNames(names, read);

    filterLayers();
    const around = [...parents, ...touched.flatMap(({ parentElement }) => parentElement ?? [])];
    const marks = shown.filter((_, at) => isCalledMark(altered[at]!)).flat();
    for (const element of new Set([...touched, ...marks, ...added, ...around.flatMap(carriersAround)]))
      tellMoved({ element, isRestored: true, isSaved: true });
    return saved;
  });
}

/** A group with a cue lies otherwise once something in it does. */
function carriersAround(element: Element): Element[] {
  const carrier = element.closest("[data-velmora]");
  return carrier ? [carrier, ...(carrier.parentElement ? carriersAround(carrier.parentElement) : [])] : [];
}

const isTemplate = (cue: string) => cue.includes("propagate(");

function carriesCue(element: Element): boolean {
  return element.isConnected && (cueTextOf(element) ?? misspeltCueOf(element)) !== null;
}

function isCalledOtherwise({ id, formerId, cue, formerCue }: AlteredElement): boolean {
  return id !== formerId || cue !== formerCue;
}

function isNamedOrRedrawn(element: AlteredElement): boolean {
  const { id, formerId, attributes } = element;
  return id !== formerId || isRedrawn(element) || attributes.some(({ name }) => name === "inkscape:label");
}

/** A shape becomes a rehearsal mark, or is none any more, by its name alone. */
function isCalledMark({ id, formerId, attributes }: AlteredElement): boolean {
  const names = [id, formerId, ...attributes.flatMap(({ before, now }) => [before, now])];
  return names.some((name) => name?.startsWith("rehearsal"));
}

/** Whether more has changed than its cues, and what drawing programs note for themselves or declare. */
function isRedrawn({ attributes }: AlteredElement): boolean {
  return attributes.some(({ name }) => !/^(?:inkscape|sodipodi|xmlns):/.test(name));
}
