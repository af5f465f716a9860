/** What drawing programs write on a group or a root for everything inside it. */
const PASSED_ON = [
  "color",
  "fill",
  "fill-opacity",
  "fill-rule",
  "clip-rule",
  "paint-order",
  "text-anchor",
  "stroke",
  "stroke-width",
  "stroke-opacity",
  "stroke-linecap",
  "stroke-linejoin",
  "stroke-miterlimit",
  "stroke-dasharray",
  "stroke-dashoffset",
  "letter-spacing",
  "word-spacing",
  "font-family",
  "font-size",
  "font-style",
  "font-weight",
  "font-stretch",
  "font-variant",
] as const;

/** Drawing programs show words without a font so; browsers would take one with serifs. */
const PLAIN_FONT = "sans-serif";

/** Writes into an element what it inherits in its place, to keep its look elsewhere. A whole drawing inherits nothing. */
export function keepInheritedLook(element: SVGElement, parent: Element | null): void {
  for (const property of PASSED_ON) {
    if (writtenOn(element, property)) continue;
    const plain = property === "font-family" ? PLAIN_FONT : "initial";
    const value = parent ? inheritedFrom(parent, property) : plain;
    if (value) element.setAttribute(property, value);
  }
}

function inheritedFrom(parent: Element, property: string): string | null {
  for (let element: Element | null = parent; element; element = element.parentElement) {
    const value = writtenOn(element, property);
    if (value) return value;
  }
  return null;
}

function writtenOn(element: Element, property: string): string | null {
  const style = element instanceof SVGElement ? element.style.getPropertyValue(property) : "";
  return style || element.getAttribute(property);
}
