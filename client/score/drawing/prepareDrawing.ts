import { keepInheritedLook } from "./inheritedLook.ts";
import { bringLinkedRules, keepRulesToDrawing, resolveLinks } from "./linkedFiles.ts";
import { bringLinkedShapes } from "./linkedShapes.ts";
import { markDrawing } from "./ownRules.ts";

/** Styles that a drawing loses: whoever shows it chooses how large it is. */
const SIZE = ["width", "height", "min-width", "min-height", "max-width", "max-height", "margin"] as const;

/**
 * Readies a drawing, just read from the file at this address, to share the page's document with others and still
 * look as it does by itself. Resolves once the style sheets beside it are there, too.
 */
export async function prepareDrawing(drawing: SVGSVGElement, address: string): Promise<void> {
  giveViewBox(drawing);
  for (const property of SIZE) drawing.style.removeProperty(property);
  drawing.style.lineHeight ||= "normal";
  keepInheritedLook(drawing, null);
  const shapes = bringLinkedShapes(drawing, address);
  resolveLinks(drawing, address);
  markDrawing(drawing);
  keepRulesToDrawing(drawing);
  await Promise.all([shapes, bringLinkedRules(drawing, address)]);
}

/** A drawing without a view box would be cut, not scaled, at any size but its own. */
function giveViewBox(drawing: SVGSVGElement): void {
  const [width, height] = [drawing.width, drawing.height].map(({ baseVal }) =>
    // A share of the window is no size, and counts for a side that is not given.
    baseVal.unitType === SVGLength.SVG_LENGTHTYPE_PERCENTAGE ? 0 : baseVal.value,
  );
  if (!drawing.hasAttribute("viewBox") && width && height) {
    drawing.setAttribute("viewBox", `0 0 ${width} ${height}`);
  }
}
