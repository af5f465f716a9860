import { svgElement } from "./svgElement.ts";

export type Sign = `assets/icons.svg#${string}`;

/** What a button shows whose name only a tooltip and a screen reader tell. */
export function signPicture(sign: Sign): SVGSVGElement {
  return svgElement(
    "svg",
    { class: "icon", viewBox: "0 0 24 24", "aria-hidden": "true" },
    svgElement("use", { href: sign }),
  );
}
