import { dropGraphFor } from "../control/connectionGraph.ts";
import { CUE_PREFIX_RE } from "../parser/kinds/cueWords.ts";
import { setCueKeeper } from "../score/cueKeeper.ts";
import { nameByCue } from "../score/drawing/nameByCue.ts";
import { endCueScope } from "../state/cueScope.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { cueTextOf } from "./cueText.ts";
import { assignCues, cuesOn, makeEntry, measureCues, readCues, takeUp } from "./scanCues.ts";
import { announceScan, prime } from "./scanHooks.ts";
import { tellSlips } from "./slips/tellSlips.ts";

/**
 * Cues that come, change and go after the scan: audio objects, the cues of a page, what the cue editor rewrites.
 * They are taken up one element at a time, as the scan does it for all.
 */

/** Takes up the element's cue text. Answers its entry, or null when the playhead fires nothing of it. */
export function registerSingleCue(element: Element | null): CueEntry | null {
  if (!element) return null;
  registerCues([element]);
  return cueState.cues.find((entry) => entry.element === element) ?? null;
}

/** Takes up what several elements carry, with one layout of the page for all. */
export function registerCues(elements: readonly Element[]): void {
  const read = new Set<Element>();
  const found = elements.flatMap((element) => {
    const cues = cuesOn(element, "registerSingleCue");
    if (!cues) {
      console.warn("[registerSingleCue] No valid cue expression:", element.id);
      return [];
    }
    read.add(element);
    return cues;
  });
  for (const element of read) endCueScope(element);
  const placed = measureCues(found);
  for (const element of read) dropGraphFor(element);
  for (const cue of found) prime(cue);

  // A cue that is registered again keeps its key, and with it the memory of having fired.
  const before = cueState.cues.filter(({ element }) => read.has(element));
  cueState.cues = cueState.cues.filter(({ element }) => !read.has(element));
  for (const cue of placed.filter(takeUp)) {
    const index = before.findIndex(({ element }) => element === cue.element);
    const [known] = index < 0 ? [] : before.splice(index, 1);
    cueState.cues.push(makeEntry(cue, known?.key ?? freeKey(cue.expression)));
  }
  for (const element of read) announceScan(element);
  tellSlips(found);
}

/** Ends what the element's cues have begun, and forgets them. Answers whether the playhead knew any. */
export function unregisterSingleCue(element: Element | null): boolean {
  if (!element) return false;
  endCueScope(element);
  dropGraphFor(element);
  const others = cueState.cues.filter((entry) => entry.element !== element);
  const wasKnown = others.length < cueState.cues.length;
  cueState.cues = others;
  return wasKnown;
}

/** Gives the element another cue text, wherever it carries one now. An id that is none stays as it is. */
export function updateCueElement(element: Element | null, text: string): CueEntry | null {
  if (!element || !text) return null;
  unregisterSingleCue(element);
  const isInId = CUE_PREFIX_RE.test(element.id);
  if (!isInId || CUE_PREFIX_RE.test(element.getAttribute("data-velmora") ?? "")) {
    element.setAttribute("data-velmora", text);
  }
  if (isInId) nameByCue(element, text);
  return registerSingleCue(element);
}

/** Shows what is seen of a sound that the playhead does not fire. Answers whether there was a cue to show. */
export function primeCueVisuals(element: Element): boolean {
  const found = readCues(element, cueTextOf(element) ?? "", "primeCueVisuals");
  endCueScope(element);
  for (const cue of found) prime(cue);
  return found.length > 0;
}

function freeKey(expression: string): string {
  for (let number = cueState.cues.length + 1; ; number++) {
    const key = `${expression}#dyn${number}`;
    if (!cueState.cues.some((entry) => entry.key === key)) return key;
  }
}

setCueKeeper({
  release: unregisterSingleCue,
  scan: async (root) => void (await assignCues(root, cueState.cues)),
});
