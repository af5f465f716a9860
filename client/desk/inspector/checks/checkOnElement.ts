import { velmoraAnimRegistry } from "../../../animation/registry.ts";
import { writtenUid } from "../../../parser/cueId.ts";
import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { readStrictly } from "../../../parser/parseCue.ts";
import type { CueComplaint } from "./checkCueText.ts";
import { cuePlaces } from "./cuePlaces.ts";

/** What is wrong with cues only where they stand, such as those copied from another element. */
export function checkOnElement(text: string, element: Element): CueComplaint[] {
  return cuePlaces(text).flatMap(({ cue, start }) => {
    const problem = /^propagate\s*\(/.test(cue) ? problemOfTemplate(element) : problemOfUid(cue, element);
    return problem ? [{ text: problem, at: start, isFatal: false }] : [];
  });
}

function problemOfTemplate(element: Element): string | null {
  const isFilled = getComputedStyle(element).fill.startsWith("url(");
  return element.childElementCount > 0 || isFilled
    ? null
    : "propagate() gives cues to the elements of a group, and this is no group.";
}

/** Of two animations with one name, only the later one runs. */
function problemOfUid(cue: string, element: Element): string | null {
  const uid = writtenUid(cue) ?? "";
  const owner = velmoraAnimRegistry[uid]?.el;
  // The copies of a block share their names.
  const isOther = owner?.isConnected && owner !== element && !owner.closest('[id^="reuse("]');
  return isOther && isAnimation(cue)
    ? `Another element moves as “${uid}” already, and would stop. Give this one a uid of its own.`
    : null;
}

function isAnimation(cue: string): boolean {
  try {
    return CUE_KINDS[readStrictly(cue).tree.type].animates === true;
  } catch {
    return false;
  }
}
