/**
 * Makes SVG elements with attributes and children in one call, turning numbers into text.
 */
type Attributes = Readonly<Record<string, string | number>>;

const SVG_NS = "http://www.w3.org/2000/svg";

export function svgElement<Name extends keyof SVGElementTagNameMap>(
  name: Name,
  attributes: Attributes = {},
  ...children: Node[]
): SVGElementTagNameMap[Name] {
  // Without the namespace the browser would make an unknown HTML element and draw nothing.
  const element = document.createElementNS(SVG_NS, name);
  setAttributes(element, attributes);
  element.append(...children);
  return element;
}

export function setAttributes(element: Element, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
}
