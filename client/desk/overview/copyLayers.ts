import { isWrapper } from "../../score/authoredParent.ts";
import { keepInheritedLook } from "../../score/drawing/inheritedLook.ts";
import { keepFollowingRules } from "../../score/drawing/ownRules.ts";
import { svgElement } from "../../ui/svgElement.ts";

const NOT_LAYERS = /^(?:defs|style|metadata|title)$|namedview/i;
/** Elements that would play a second time. */
const PLAYING = "audio, video, iframe, script";
/** What cues and performers do to an element's place. */
const MOVES = ["transform", "translate", "rotate", "scale"];

/** Shows a drawing's layers once more: as they were drawn or, live, as they are at every moment. */
export function copyLayers(drawing: SVGSVGElement, isLive: boolean): SVGGElement {
  const layers = [...drawing.children].filter(
    (child): child is SVGElement => child instanceof SVGElement && !NOT_LAYERS.test(child.tagName),
  );
  const group = svgElement("g", {}, ...layers.map(isLive ? referTo : copyStill));
  keepInheritedLook(group, drawing);
  for (const shown of isLive ? layers : group.children) keepFollowingRules(shown, drawing);
  return group;
}

function referTo(layer: SVGElement, index: number): SVGElement {
  layer.id ||= `ov-src-${index}`;
  return svgElement("use", { href: `#${encodeURIComponent(layer.id)}` });
}

function copyStill(layer: SVGElement): SVGElement {
  const copy = layer.cloneNode(true) as SVGElement;
  for (const playing of copy.querySelectorAll(PLAYING)) playing.remove();
  for (const element of [copy, ...copy.querySelectorAll<SVGElement | HTMLElement>("*")]) {
    // Its names belong to the score.
    for (const { name } of [...element.attributes])
      if (name === "id" || name.startsWith("data-velmora")) element.removeAttribute(name);
    if (element.hasAttribute("style")) showAsDrawn(element, element === copy);
  }
  return copy;
}

/** What a cue will bring to light shows already. A layer that is hidden as a whole stays so. */
function showAsDrawn(element: SVGElement | HTMLElement, isLayer: boolean): void {
  const { style } = element;
  for (const move of MOVES) style.removeProperty(move);
  // How faint the composer has drawn something is part of its look.
  if (isLayer || isWrapper(element) || Number(style.opacity) === 0) style.removeProperty("opacity");
  if (!isLayer && style.display === "none") style.removeProperty("display");
}
