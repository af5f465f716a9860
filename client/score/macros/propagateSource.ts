import { splitCueExprs } from "./propagateTemplate.ts";

/** Where an element's propagate template stands, and what else its cue text holds. */
export interface PropagateSource {
  readonly template: string;
  /** The element's other cues. */
  readonly rest: string;
  /** In older scores the whole id is the template. */
  readonly fromId: boolean;
}

export const PROPAGATE_SELECTOR = '[data-velmora*="propagate("], [id^="propagate("]';

const TEMPLATE_START = /^propagate\s*\(/;

export function readPropagateSource(element: Element): PropagateSource | null {
  if (TEMPLATE_START.test(element.id)) return { template: element.id, rest: "", fromId: true };
  const text = element.getAttribute("data-velmora") ?? "";
  if (!text.includes("propagate(")) return null;
  const cues = splitCueExprs(text);
  const at = cues.findIndex((cue) => TEMPLATE_START.test(cue));
  return at < 0
    ? null
    : { template: cues[at]!, rest: cues.filter((_, i) => i !== at).join(" "), fromId: false };
}
