import { svgElement } from "./svgElement.ts";

/** The build draws it into the page, by its name in Lucide: one from a file would be gone without a network. */
export type Sign = `#sign-${string}`;

/** What a button shows whose name only a tooltip and a screen reader tell. */
export function signPicture(sign: Sign): SVGSVGElement {
  return svgElement(
    "svg",
    { class: "icon", viewBox: "0 0 24 24", "aria-hidden": "true" },
    svgElement("use", { href: sign }),
  );
}
