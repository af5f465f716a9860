import { CARRIAGE } from "../authoredParent.ts";
import { DRAGGABLE } from "../dragToken.ts";

/** What carries a cue, can be dragged, moves by itself, or is no part of a picture anywhere. */
const LIVELY = `[data-velmora], [id*="("], [${DRAGGABLE}], [class*="velmora-"], .${CARRIAGE}, foreignObject, a`;
const ANIMATED = "animate, animateTransform, animateMotion, set";

/** Elements in a group that may count as lively itself. A larger one is a layer, which is seldom shown or hidden. */
const MOST = 50;

/** What cues, performers or the drawing itself are likely to change. */
export function livelyIn(drawing: SVGSVGElement): Set<Element> {
  const lively = new Set(drawing.querySelectorAll(LIVELY));
  const cues = Array.from(lively, (element) => `${element.getAttribute("data-velmora")} ${element.id}`);
  const named = new Set(cues.join(" ").split(/[^\p{L}\p{N}_-]+/u));
  for (const element of drawing.querySelectorAll("[id]"))
    if (named.has(element.id) && isSmall(element)) lively.add(element);
  for (const { parentElement } of drawing.querySelectorAll(ANIMATED))
    if (parentElement) lively.add(parentElement);
  for (const { effect } of drawing.getAnimations({ subtree: true }))
    if (effect instanceof KeyframeEffect && effect.target) lively.add(effect.target);
  return lively;
}

export function isSmall(element: Element): boolean {
  return element.getElementsByTagName("*").length <= MOST;
}
