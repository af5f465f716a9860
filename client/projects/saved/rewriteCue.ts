import { carryOn } from "../../animation/carryOn.ts";
import { registerSingleCue, unregisterSingleCue, updateCueElement } from "../../engine/registerCue.ts";
import { CUE_PREFIX_RE } from "../../parser/kinds/cueWords.ts";
import { withoutDragTokens } from "../../score/dragToken.ts";
import { nameByCue } from "../../score/drawing/nameByCue.ts";
import { patternGroupOf } from "../../score/macros/preProcessPattern.ts";
import { reexpandPropagateGroups } from "../../score/macros/preProcessPropagate.ts";
import { readPropagateSource } from "../../score/macros/propagateSource.ts";
import { writtenCue } from "../../score/macros/writtenCue.ts";
import { endTrial } from "../../state/cueEditor.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { setupScore } from "../open/setupScore.ts";

/**
 * Gives an element on the screen another cue text, as if its drawing had been read with it; an empty one takes its
 * cues away. What moves goes on with its new values, and nothing else of the score is disturbed. What its `drag()` says
 * counts once the drawing is opened anew.
 */
export function rewriteCue(element: Element, text: string): Promise<void> {
  return carryOn(ownerOf(element), () => rewriteCues(new Map([[element, text]])));
}

/** Gives several elements other cue texts, within `carryOn`. Nothing waits in between, so that what sounds goes on. */
export async function rewriteCues(texts: ReadonlyMap<Element, string>): Promise<void> {
  const templates = new Map<Element, string>();
  let isSpeedTold = false;
  for (const [element, written] of texts) {
    endTrial(element);
    const text = withoutDragTokens(written);
    const both = `${writtenCue(element)} ${text}`;
    isSpeedTold ||= both.includes("speed(") && scoreDrawing()?.contains(element) === true;
    if (/propagate\s*\(/.test(both)) templates.set(element, text);
    else if (text) updateCueElement(element, text);
    else {
      unregisterSingleCue(element);
      element.removeAttribute("data-velmora");
    }
  }
  await rewriteTemplates(templates);
  if (isSpeedTold) setupScore(scoreDrawing()!);
}

/** Puts templates where their author wrote them, and hands them to the members once more. */
async function rewriteTemplates(texts: ReadonlyMap<Element, string>): Promise<void> {
  const bare = [...texts].filter(([element, text]) => !layTemplate(element, text));
  await reexpandPropagateGroups([...texts.keys()]);
  for (const [element] of bare)
    for (const kept of ["id", "legacy"]) ownerOf(element).removeAttribute(`data-velmora-propagate-${kept}`);
  for (const group of Array.from(texts.keys(), ownerOf))
    if (CUE_PREFIX_RE.test(group.getAttribute("data-velmora") ?? "")) registerSingleCue(group);
}

const ownerOf = (element: Element) => patternGroupOf(element) ?? element;

/** Answers whether there is any in the text. */
function layTemplate(element: Element, text: string): boolean {
  const group = ownerOf(element);
  unregisterSingleCue(group);
  group.removeAttribute("data-velmora");
  const isInId = group.hasAttribute("data-velmora-propagate-legacy") || CUE_PREFIX_RE.test(element.id);
  if (text && isInId) nameByCue(element, text);
  else if (text) element.setAttribute("data-velmora", text);
  const hasTemplate = readPropagateSource(element) !== null;
  // A cue in an id stands in the attribute as well, where the scan of a drawing puts it.
  if (isInId && text && !hasTemplate) element.setAttribute("data-velmora", text);
  return hasTemplate;
}
