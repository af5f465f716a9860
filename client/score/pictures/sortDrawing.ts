import { type Box, isEmpty, overlap } from "./boxes.ts";

export interface StillPart {
  readonly element: Element;
  readonly box: Box;
}

export interface SortedDrawing {
  /** What can lie under all the rest as a picture, in the order of painting. */
  readonly still: readonly StillPart[];
  /** What stays as it is, the outermost elements of it. */
  readonly shapes: readonly Element[];
}

export interface Sorting {
  /** What performers, cues or scripts have to do with, and so are likely to change. */
  readonly lively: ReadonlySet<Element>;
  /** Where such an element may come to. */
  readonly reachOf: (element: Element) => Box;
  readonly boxOf: (element: Element) => Box;
  /** A group that is longer is taken apart, so that each picture holds little beyond its own piece of the score. */
  readonly isLong: (box: Box) => boolean;
}

/** They are painted only where something refers to them, or never. */
const UNPAINTED =
  "defs, symbol, clipPath, mask, marker, pattern, filter, linearGradient, radialGradient, style, script, title, desc, metadata";

/** Once as many have stayed, all that is painted after them does so too: to compare them all takes too long. */
const MOST_COMPARED = 1000;

/**
 * Parts a drawing into what can be shown as a picture underneath and what has to stay. A still shape that lies over a
 * lively one stays as well, or it would be covered by it, and so does a text, whose letters browsers set a little
 * otherwise in pictures. Null for a drawing that would not look the same.
 */
export function sortDrawing(
  drawing: SVGSVGElement,
  { lively, reachOf, boxOf, isLong }: Sorting,
): SortedDrawing | null {
  const still: StillPart[] = [];
  const shapes: Element[] = [];
  const taken: Box[] = [];
  const holders = new Set<Element>();
  for (const element of lively) {
    for (let at = element.parentElement; at && !holders.has(at); at = at.parentElement) holders.add(at);
  }
  for (const child of drawing.children) sort(child);
  const isSame = isDivisible(drawing) && !dependsOnNeighbours(drawing) && !shapes.some(isBlended);
  return isSame ? { still, shapes } : null;

  function sort(element: Element): void {
    if (element.matches(UNPAINTED)) return;
    if (lively.has(element)) {
      stay(element, reachOf(element));
      return;
    }
    if (taken.length > MOST_COMPARED) {
      shapes.push(element);
      return;
    }
    const box = boxOf(element);
    const mustStay = holders.has(element) || taken.some((other) => overlap(box, other));
    const isWhole = !mustStay && !isLong(box) && !element.querySelector("text");
    if (!isWhole && element.localName === "g" && isDivisible(element)) {
      for (const child of element.children) sort(child);
    } else if (mustStay || (element.localName === "text" && !isBlended(element))) stay(element, box);
    else if (!isEmpty(box)) still.push({ element, box });
  }

  function stay(element: Element, reach: Box): void {
    shapes.push(element);
    taken.push(reach);
  }
}

/** Whether each of its children looks the same without the others. */
function isDivisible(group: Element): boolean {
  const { opacity, filter, mixBlendMode, clipPath, mask } = getComputedStyle(group);
  return (
    opacity === "1" &&
    filter === "none" &&
    mixBlendMode === "normal" &&
    (!mask || mask.startsWith("none")) &&
    (clipPath === "none" || isCutByPlace(clipPath))
  );
}

/** Whether a drawing's rules would mean other elements where some are missing, or show what is to be unseen. */
function dependsOnNeighbours(drawing: SVGSVGElement): boolean {
  return Array.from(drawing.querySelectorAll("style"), ({ textContent }) => textContent).some((rules) =>
    /:(?:nth|first|last|only|empty|has)\b|visibility/.test(rules ?? ""),
  );
}

/** Whether a clip path cuts by places in the drawing. Others cut an element in proportion to its own size. */
function isCutByPlace(clipPath: string): boolean {
  const id = /#([^")]+)/.exec(clipPath)?.[1];
  const clip = id && document.getElementById(id);
  return (
    clip instanceof SVGClipPathElement &&
    clip.clipPathUnits.baseVal === SVGUnitTypes.SVG_UNIT_TYPE_USERSPACEONUSE
  );
}

/** Whether an element takes colours from what lies underneath. */
function isBlended(element: Element): boolean {
  return [element, ...element.querySelectorAll("*")].some(
    (part) => getComputedStyle(part).mixBlendMode !== "normal",
  );
}
