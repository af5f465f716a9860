import { CUE_PREFIX_RE } from "../../common/cueKeywords.ts";

/**
 * The cue text that an element carries: in `data-velmora`, or in the id of older scores. A text found in the id
 * is copied to the attribute, where everything else looks for it.
 */
export function readCueText(element: Element): string | null {
  const written = element.getAttribute("data-velmora");
  if (written && CUE_PREFIX_RE.test(written)) return written;
  if (!CUE_PREFIX_RE.test(element.id)) return null;
  if (!written) element.setAttribute("data-velmora", element.id);
  return element.id;
}
