import { svgElement } from "./svgElement.ts";

/** A sign by its name in Lucide. The build draws it into the page: a file would be gone without a network. */
export type Sign = `#sign-${string}`;

/** What a button shows whose name only a tooltip and a screen reader tell. */
export function signPicture(sign: Sign): SVGSVGElement {
  return svgElement(
    "svg",
    { class: "icon", viewBox: "0 0 24 24", "aria-hidden": "true" },
    svgElement("use", { href: sign }),
  );
}
