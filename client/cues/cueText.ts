import { CUE_PREFIX_RE } from "../../common/cueKeywords.ts";

/** The cue text that an element carries: in `data-velmora`, or in the id of older scores. */
export function cueTextOf(element: Element): string | null {
  const written = element.getAttribute("data-velmora");
  if (written && CUE_PREFIX_RE.test(written)) return written;
  return CUE_PREFIX_RE.test(element.id) ? element.id : null;
}
