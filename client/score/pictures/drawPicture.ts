import { findNeeds } from "../drawing/portablePart.ts";
import type { Box } from "./boxes.ts";
import { inlineLinks } from "./inlineLinks.ts";
import type { StillPart } from "./sortDrawing.ts";

/** A document in which elements run nothing and load nothing. */
const desk = document.implementation.createDocument("http://www.w3.org/2000/svg", "svg");

/** The text of a drawing that shows these parts of another one, within the frame, as they look there. */
export async function drawPicture(
  drawing: SVGSVGElement,
  parts: readonly StillPart[],
  frame: Box,
): Promise<string> {
  const copies = new Map<Element, Element>();
  const picture = copyOf(drawing) as SVGSVGElement;
  const [width, height] = [frame.right - frame.left, frame.bottom - frame.top];
  for (const name of ["width", "height", "display", "visibility", "vertical-align"])
    picture.style.removeProperty(name);
  // The sheet under all pictures has it.
  picture.style.background = "none";
  picture.setAttribute("viewBox", `${frame.left} ${frame.top} ${width} ${height}`);
  picture.setAttribute("width", String(width));
  picture.setAttribute("height", String(height));
  const needs = desk.createElementNS("http://www.w3.org/2000/svg", "defs");
  const elements = parts.map(({ element }) => element);
  needs.append(...Array.from(findNeeds(elements, drawing), (need) => desk.importNode(need, true)));
  picture.append(needs);
  for (const element of elements) copyOf(element.parentElement!).append(desk.importNode(element, true));
  return inlineLinks(new XMLSerializer().serializeToString(picture));

  /** The group again, without what it holds: its place and its look hold for the parts. */
  function copyOf(group: Element): Element {
    const known = copies.get(group);
    if (known) return known;
    const copy = desk.importNode(group, false);
    copies.set(group, copy);
    if (group !== drawing) copyOf(group.parentElement!).append(copy);
    return copy;
  }
}
