import { CUE_PREFIX_RE } from "../parser/kinds/cueWords.ts";
import { nameThat } from "../parser/speltNames.ts";
import { isTypedInDoubt } from "../parser/typedAsId.ts";

/** The cue text that an element carries: in `data-velmora`, or in the id of older scores. */
export function cueTextOf(element: Element): string | null {
  const written = element.getAttribute("data-velmora");
  if (written && CUE_PREFIX_RE.test(written)) return written;
  return CUE_PREFIX_RE.test(element.id) ? element.id : null;
}

/** A cue with parameters. Names of shapes have parentheses as well, but no colon in them. */
const WITH_PARAMETERS = /^\w+\([^)]*:/;

/** What an element that carries no cue has in a cue's place: somebody has misspelt one. */
export function misspeltCueOf(element: Element): string | null {
  const written = element.getAttribute("data-velmora");
  if (written) return isMisspelt(written) ? written : null;
  const isMeant = (name: string, isTitle: boolean) =>
    (WITH_PARAMETERS.test(name) && isMisspelt(name)) ||
    isTypedInDoubt(name) ||
    (isTitle && /^[a-z]/.test(name) && CUE_PREFIX_RE.test(name));
  return nameThat(isMeant, (name) => element.getAttribute(name)) || null;
}

/** True for a text such as `oscc(addr:a)`; what tells the drawing how to expand is neither cue nor mistake. */
export function isMisspelt(text: string): boolean {
  return !CUE_PREFIX_RE.test(text) && !/^(?:propagate|reuse|use)\s*\(/.test(text);
}
