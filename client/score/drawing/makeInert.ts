import { runsScript } from "../../../common/drawing/runsScript.ts";

/** Elements that run something, bring a document of their own that may, or lead the page elsewhere. */
const ACTIVE = "script, iframe, frame, object, embed, template, meta, base, link";
const SVG = "http://www.w3.org/2000/svg";

/**
 * A drawing is a picture, whoever has sent it: its scripts would have the rights of whoever looks at it. The file keeps
 * what is taken out here, and each of its elements still has its place in the count.
 */
export function makeInert(drawing: SVGSVGElement): void {
  // A sheet that is linked becomes an import, which is kept to the drawing like all other styles.
  for (const link of drawing.querySelectorAll('link[rel="stylesheet" i]')) {
    const style = document.createElementNS(SVG, "style");
    const address = (link.getAttribute("href") ?? "").replaceAll(/["\\\s]/g, encodeURIComponent);
    style.textContent = `@import url("${address}");`;
    link.replaceWith(style);
  }
  for (const element of drawing.querySelectorAll(ACTIVE)) {
    const place = document.createElementNS(SVG, "defs");
    place.append(...element.children);
    element.replaceWith(place);
  }
  for (const element of [drawing, ...drawing.querySelectorAll("*")]) {
    const { attributes } = element;
    for (let at = attributes.length - 1; at >= 0; at--) {
      const attribute = attributes[at]!;
      if (isHarmful(element, attribute.localName, attribute.value)) element.removeAttributeNode(attribute);
    }
  }
}

/** Whether an attribute would run something, or make its element stand for one of the document's own functions. */
export function isHarmful({ localName }: Element, name: string, value: string): boolean {
  return runsScript(name, value) || (name === "name" && ["img", "form"].includes(localName));
}
