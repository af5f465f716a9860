import { parseColorToHSL } from "./anyColour.ts";
import { type Hsl, hslToCSS, UNKNOWN } from "./hsl.ts";

/** Colours elements themselves; what stands in a group takes the colour on where it has none of its own. */
const PAINTS = ["fill", "stroke"] as const;
type Paint = (typeof PAINTS)[number];

/** A colour of an element that has neither fill nor stroke. */
const UNPAINTED: Hsl = { h: 0, s: 100, l: 50 };

/** The inline paints that the drawing has given an element. */
const drawn = new WeakMap<Element, Readonly<Record<Paint, string>>>();

/** `target` is "fill", "stroke" or "both". */
export function applyColor(element: SVGElement, colour: Hsl, target: string): void {
  const { style } = element;
  if (!drawn.has(element)) drawn.set(element, { fill: style.fill, stroke: style.stroke });
  for (const paint of paintsOf(target)) style[paint] = hslToCSS(colour);
}

export function takeColorOff(element: SVGElement): void {
  Object.assign(element.style, drawn.get(element));
  drawn.delete(element);
}

export function getCurrentColor(element: Element, target: string): Hsl {
  const style = getComputedStyle(element);
  for (const paint of paintsOf(target)) {
    const colour = style[paint];
    // A gradient is no colour, but there is something to take over from.
    if (colour && colour !== "none") return parseColorToHSL(colour) ?? UNKNOWN;
  }
  return UNPAINTED;
}

function paintsOf(target: string): readonly Paint[] {
  return target === "both" ? PAINTS : PAINTS.filter((paint) => paint === target);
}
