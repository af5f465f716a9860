import { parseColorToHSL } from "./anyColour.ts";
import { type Hsl, hslToCSS, UNKNOWN } from "./hsl.ts";

/** Colours elements themselves; what stands in a group takes the colour on where it has none of its own. */
const PAINTS = ["fill", "stroke"] as const;
type Paint = (typeof PAINTS)[number];

/** A colour of an element that has neither fill nor stroke. */
const UNPAINTED: Hsl = { h: 0, s: 100, l: 50 };

/** The colours that an element has by its drawing. */
interface Drawn {
  readonly inline: Readonly<Record<Paint, string>>;
  /** What of it is seen: an open line has no fill. */
  readonly seen: readonly Paint[];
}
const drawn = new WeakMap<Element, Drawn>();

/** `target` is "fill", "stroke" or "both"; empty for what the element is drawn with. */
export function applyColor(element: SVGElement, colour: Hsl, target: string): void {
  for (const paint of paintsOf(element, target)) element.style[paint] = hslToCSS(colour);
}

export function takeColorOff(element: SVGElement): void {
  Object.assign(element.style, drawn.get(element)?.inline);
  drawn.delete(element);
}

export function getCurrentColor(element: SVGElement, target: string): Hsl {
  const style = getComputedStyle(element);
  for (const paint of paintsOf(element, target)) {
    const colour = style[paint];
    // A gradient is no colour, but there is something to take over from.
    if (colour && colour !== "none") return parseColorToHSL(colour) ?? UNKNOWN;
  }
  return UNPAINTED;
}

function paintsOf(element: SVGElement, target: string): readonly Paint[] {
  const { seen } = lookOnce(element);
  if (target === "") return seen.length > 0 ? seen : PAINTS;
  return target === "both" ? PAINTS : PAINTS.filter((paint) => paint === target);
}

/** The colours with which an element was drawn, read once, before any colour of ours lies over them. */
function lookOnce(element: SVGElement): Drawn {
  const before = drawn.get(element);
  if (before) return before;
  const { fill, stroke } = element.style;
  const computed = getComputedStyle(element);
  const look = { inline: { fill, stroke }, seen: PAINTS.filter((paint) => computed[paint] !== "none") };
  drawn.set(element, look);
  return look;
}
