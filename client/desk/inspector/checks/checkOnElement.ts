/*
 * Each cue cut out of the text is checked against the element it stands on, and what is found
 * comes back as complaints that are never fatal. A template cue is judged by its opening word
 * alone, any other only once it can be read strictly. Slips count their place from the start of
 * their cue, and are moved to the whole text on the way out.
 */
import { velmoraAnimRegistry } from "../../../animation/registry.ts";
import { missingShapes } from "../../../engine/slips/missingShapes.ts";
import type { Slip } from "../../../engine/slips/slip.ts";
import { writtenUid } from "../../../parser/cueId.ts";
import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { type Reading, readStrictly } from "../../../parser/parseCue.ts";
import type { CueComplaint } from "./checkCueText.ts";
import { cuePositions } from "./cuePositions.ts";

/** What is wrong with cues only where they stand: those copied from another element, and names of what isn't drawn. */
export function checkOnElement(text: string, element: Element): CueComplaint[] {
  // For a cue that starts at 10, a slip at 4 within it is reported at 14.
  return cuePositions(text).flatMap(({ cue, start }) =>
    slipsOn(element, cue).map(({ text, at }) => ({ text, at: start + at, isFatal: false })),
  );
}

function slipsOn(element: Element, cue: string): Slip[] {
  // A message about the whole cue points at its first character; null gives an empty list, which
  // can be spread.
  const asSlip = (text: string | null) => (text ? [{ text, at: 0 }] : []);
  // Settled before the strict reading, so a template gets neither the uid check nor the one for
  // missing shapes.
  if (/^propagate\s*\(/.test(cue)) return asSlip(problemOfTemplate(element));
  const reading = readIfWhole(cue);
  if (!reading) return [];
  const isAnimation = CUE_KINDS[reading.tree.type].animates === true;
  return [
    ...(isAnimation ? asSlip(problemOfUid(cue, element)) : []),
    ...missingShapes(reading.cues, element),
  ];
}

function readIfWhole(cue: string): Reading | null {
  try {
    return readStrictly(cue);
  } catch {
    return null;
  }
}

function problemOfTemplate(element: Element): string | null {
  // The computed style also tells of a pattern fill that comes from a stylesheet or a parent.
  const isFilled = getComputedStyle(element).fill.startsWith("url(");
  return element.childElementCount > 0 || isFilled
    ? null
    : "propagate() gives cues to the elements of a group, and this is no group.";
}

/** Of two animations with one name, only the later one runs. */
function problemOfUid(cue: string, element: Element): string | null {
  const uid = writtenUid(cue) ?? "";
  // An entry whose element has left the document is no rival, nor is this element's own.
  const owner = velmoraAnimRegistry[uid]?.el;
  // The copies of a block share their names.
  const isOther = owner?.isConnected && owner !== element && !owner.closest('[id^="reuse("]');
  return isOther
    ? `Another element moves as “${uid}” already, and would stop. Give this one a uid of its own.`
    : null;
}
