import { beginGraphScan, collectGraphEdges } from "../control/connectionGraph.ts";
import { reportUnresolvedRefs } from "../control/refs.ts";
import type { CueAst } from "../parser/ast.ts";
import { cuesIn } from "../parser/cueId.ts";
import { CUE_PREFIX_RE } from "../parser/kinds/cueWords.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { CueParseError } from "../parser/tokenReader.ts";
import { inWords } from "../score/drawnName.ts";
import { isPlaceless } from "../score/isRendered.ts";
import { notePlaceless, noteProblem } from "../score/problems.ts";
import { readScoreRuler, type WorldSpan } from "../score/worldCoords.ts";
import { endCueScope } from "../state/cueScope.ts";
import type { CueEntry } from "../state/cueState.ts";
import { measurePlace, noteCuePlace } from "./cuePlaces.ts";
import { registerCueUid } from "./cueRegistry.ts";
import { cueTextOf, isMisspelt, misspeltCueOf } from "./cueText.ts";
import type { FoundCue } from "./defineCue.ts";
import { announceMeasuring, announceScan, applyRules, prime } from "./scanHooks.ts";
import { strangeCue } from "./slips/strangeCue.ts";
import { tellSlips } from "./slips/tellSlips.ts";
import { whyUnreadable } from "./slips/whyUnreadable.ts";
import { isSpeedMarker, isWatched } from "./watchedCues.ts";

/**
 * Finds the cues in a freshly mounted drawing and adds those that the playhead fires to the list. A second scan
 * of the same drawing adds nothing that is there already.
 */
export async function assignCues(root: Element, list: CueEntry[] = []): Promise<CueEntry[]> {
  const found = findCues(root);
  for (const { element } of found) endCueScope(element);
  const placed = measureCues(found);
  for (const { element, expression, cue } of found) {
    const isMet = isWatched(cue, expression) || isSpeedMarker(cue, expression);
    if (isMet && isPlaceless(element)) notePlaceless(element, expression);
  }
  console.groupCollapsed("[assignCues]");
  beginGraphScan(root);
  for (const cue of found) prime(cue);
  addEntries(list, placed.filter(takeUp));
  announceScan(root);
  console.groupEnd();
  tellSlips(found);

  reportUnresolvedRefs();
  return list;
}

function findCues(root: Element): FoundCue[] {
  return [...root.querySelectorAll("*")].flatMap((element) => {
    const found = cuesOn(element);
    // In older scores it stood in the id. From here on, all read the attribute.
    if (found && !element.getAttribute("data-velmora"))
      element.setAttribute("data-velmora", cueTextOf(element)!);
    return found ?? [];
  });
}

/** All cues of an element; null for one that carries none. Where one is misspelt, its composer is told. */
export function cuesOn(element: Element, reader = "assignCues"): FoundCue[] | null {
  const text = cueTextOf(element);
  if (text) return readCues(element, text, reader);
  const misspelt = misspeltCueOf(element);
  if (misspelt) complain(reader, element, misspelt);
  return null;
}

/** Reads all expressions of an element. One that does not parse is logged for the reader, and the others count. */
export function readCues(element: Element, text: string, reader = "assignCues"): FoundCue[] {
  return [...new Set(cuesIn(text))].flatMap((expression) => {
    const cue = readCue(element, expression, reader);
    return cue ? [{ element, expression, cue }] : [];
  });
}

function readCue(element: Element, expression: string, reader: string): CueAst | null {
  if (isMisspelt(expression)) complain(reader, element, expression);
  if (!CUE_PREFIX_RE.test(expression)) return null;
  try {
    return parseCueToAST(expression);
  } catch (error) {
    complain(
      reader,
      element,
      expression,
      error instanceof CueParseError ? whyUnreadable(error).text : String(error),
    );
    return null;
  }
}

function complain(reader: string, element: Element, text: string, reason = strangeCue(text)): void {
  const problem = `${inWords(element)}: ${reason}`;
  console.warn(`[${reader}] Parse failed: ${problem}`);
  const stands = () =>
    element.isConnected && Boolean((cueTextOf(element) ?? misspeltCueOf(element))?.includes(text));
  noteProblem(text, problem, undefined, stands);
}

export interface PlacedCue extends FoundCue {
  /** Null for a cue that the playhead never meets. */
  readonly place: WorldSpan | null;
}

export function measureCues(found: readonly FoundCue[]): PlacedCue[] {
  announceMeasuring(found);
  const ruler = found.length > 0 ? readScoreRuler() : null;
  return found.map((cue) => ({ ...cue, place: ruler && measurePlace(cue.element, cue.cue, ruler) }));
}

/** Registers what a cue needs other than its place in the list; answers whether the playhead fires it. */
export function takeUp(found: FoundCue): boolean {
  const { element, expression, cue } = found;
  collectGraphEdges(element, expression, cue);
  const isTaken = applyRules(found) === "taken";
  if (!isSpeedMarker(cue, expression)) registerCueUid(expression);
  return !isTaken && isWatched(cue, expression);
}

/** Several elements may carry the same expression: what is remembered of each has a key of its own. */
function addEntries(list: CueEntry[], cues: readonly PlacedCue[]): void {
  const held = new Map<Element, string[]>();
  for (const { element, id } of list) held.set(element, [...(held.get(element) ?? []), id]);
  const occurrences = new Map<string, number>();
  for (const cue of cues) {
    const { element, expression } = cue;
    if (held.get(element)?.includes(expression)) continue;
    const count = (occurrences.get(expression) ?? 0) + 1;
    occurrences.set(expression, count);
    list.push(makeEntry(cue, count === 1 ? expression : `${expression}#${count}`));
  }
}

export function makeEntry({ element, expression, cue, place }: PlacedCue, key: string): CueEntry {
  const homeWorldX = place?.start ?? null;
  const entry: CueEntry = { id: expression, key, homeWorldX, ast: cue, element, triggered: false };
  noteCuePlace(entry, place);
  return entry;
}
