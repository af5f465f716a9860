import { svgElement } from "../../ui/svgElement.ts";
import { isRendered } from "../isRendered.ts";
import { outlineBox } from "./outlineBox.ts";

/** The box of a single shape that the browser doesn't measure where it stands, in its own coordinates. */
export function unseenBox(shape: SVGGraphicsElement): DOMRectReadOnly {
  if (shape instanceof SVGGeometryElement) return outlineBox(shape);
  const drawn = shape.closest("text") ?? shape;
  return isRendered(drawn) ? new DOMRectReadOnly() : measureCopy(drawn);
}

/** Letters, pictures and symbols have a size only where they are drawn: a copy of them is, for a moment. */
function measureCopy(shape: SVGGraphicsElement): DOMRectReadOnly {
  let place = shape.parentElement;
  while (place && !isRendered(place)) place = place.parentElement;
  const { font, letterSpacing, textAnchor } = getComputedStyle(shape);
  const copy = shape.cloneNode(true) as SVGGraphicsElement;
  copy.style.display = "inline";
  const paper = svgElement("g", { visibility: "hidden" }, copy);
  Object.assign(paper.style, { font, letterSpacing, textAnchor });
  place?.append(paper);
  const { x, y, width, height } = copy.getBBox();
  paper.remove();
  return new DOMRectReadOnly(x, y, width, height);
}
