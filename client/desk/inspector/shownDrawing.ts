/*
 * Takes the page's SVG in page mode, and the score's drawing otherwise.
 */
import { scoreDrawing } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";

export function shownDrawing(): SVGSVGElement | null {
  return pageView.pageState.mode === "page" ? document.querySelector("#pageSVG") : scoreDrawing();
}
