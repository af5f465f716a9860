import { cueInName } from "../../parser/speltNames.ts";
import { patternGroupOf } from "./preProcessPattern.ts";

/**
 * An element's cue text as its author has written it: in `data-velmora`, or in the id of older scores. A group on the
 * screen has handed its template on to its members, and still counts as carrying it.
 */
export function writtenCue(element: Element): string {
  const group = patternGroupOf(element) ?? element;
  const own = group.getAttribute("data-velmora");
  const template = group.getAttribute("data-velmora-propagate-id");
  if (template) return own ? `${template} ${own}` : template;
  return own ?? cueInName((name) => element.getAttribute(name));
}

/** Whether the element has cues only as the member of a group, which hands them out anew at each load. */
export function isMember(element: Element): boolean {
  return element.hasAttribute("data-velmora-propagate-child");
}
