import { elementNear } from "../elementNear.ts";
import { MOVERS } from "../motion.ts";
import type { Point } from "../paths/piece.ts";
import { boxAround, boxUnder, cornersOf } from "./boxAround.ts";
import { browserTraits } from "./browserTraits.ts";
import { matricesTo, matrixBetween } from "./drawnMatrix.ts";
import { outlineBox } from "./outlineBox.ts";
import { unseenBox } from "./unseenBox.ts";

/**
 * Browsers agree on the box of a single shape that is drawn, and on little else: around turned shapes some give a group
 * more room than others, and what is hidden has no size in some. So every box within a drawing is asked for here.
 */

const GROUPS: ReadonlySet<string> = new Set(["g", "svg", "a", "switch", "symbol", "defs"]);
/** What may stand askew in a group, or hold what does. */
const MAY_TURN = `[transform*="rot"], [transform*="matrix"], [transform*="skew"], [style*="rotate"], [style*="matrix"], [style*="skew"], use`;
/** Not drawn where they stand. Drawing programs also write down what only they can read. */
const UNDRAWN = `defs, symbol, clipPath, mask, marker, pattern, [requiredExtensions]:not([requiredExtensions=""])`;
/** Nothing is drawn of these when one side has no length. */
const AREAS: ReadonlySet<string> = new Set(["rect", "circle", "ellipse", "image", "foreignObject"]);
const SIDES = ["x", "y", "width", "height"] as const;

interface Part {
  readonly element: SVGGraphicsElement;
  /** Leads from the part to the coordinates of what holds it. */
  readonly matrix: DOMMatrixReadOnly;
  /** An animation turns it. Its box turns with it, so that its middle stays where it is. */
  readonly isCarried?: boolean;
}

/** Boxes that took some work, with what the browser said then: a font may have come since. */
const found = new WeakMap<Node, { readonly asked: DOMRectReadOnly; readonly box: DOMRectReadOnly }>();
const changes = new MutationObserver(forget);

/**
 * The box of an element in its own coordinates, as tight as its shapes are seen. What stands on a hidden layer or in
 * `defs` has one, too: `isRendered` tells whether it is on the screen. Only a single shape that is hidden itself has none.
 */
export function boxOf(element: SVGGraphicsElement): DOMRectReadOnly {
  const asked = askBrowser(element);
  if (isSure(element, asked)) return asked;
  forget(changes.takeRecords());
  const known = found.get(element);
  if (known && SIDES.every((side) => known.asked[side] === asked[side])) return known.box;
  const box = findBox(element, asked);
  found.set(element, { asked, box });
  changes.observe(element, { subtree: true, childList: true, attributes: true, characterData: true });
  return box;
}

/** The box that an element has as it is drawn, even if it is a single shape that is hidden. */
export function drawnBoxOf(element: SVGGraphicsElement): DOMRectReadOnly {
  const box = boxOf(element);
  return hasSize(box) || isGroup(element) ? box : unseenBox(element);
}

function forget(records: readonly MutationRecord[]): void {
  for (const { target } of records)
    for (let at: Node | null = target; at; at = at.parentNode) found.delete(at);
}

function askBrowser(element: SVGGraphicsElement): DOMRectReadOnly {
  try {
    const { x, y, width, height } = element.getBBox();
    const isPlaced = element instanceof SVGUseElement || element instanceof SVGForeignObjectElement;
    const aside = isPlaced && browserTraits().forgetsOffsets ? offsetOf(element) : { x: 0, y: 0 };
    return new DOMRectReadOnly(x + aside.x, y + aside.y, width, height);
  } catch {
    // Some browsers throw for what is not drawn.
    return new DOMRectReadOnly();
  }
}

function isSure(element: SVGGraphicsElement, asked: DOMRectReadOnly): boolean {
  if (hasSize(asked)) return !isNested(element) && !holdsAskew(element);
  return isGroup(element) ? element.childElementCount === 0 : getComputedStyle(element).display === "none";
}

function holdsAskew(element: Element): boolean {
  if (!(element instanceof SVGUseElement))
    return isGroup(element) && element.querySelector(MAY_TURN) !== null;
  const source = sourceOf(element);
  return source !== null && (source.matches(MAY_TURN) || holdsAskew(source));
}

function findBox(element: SVGGraphicsElement, asked: DOMRectReadOnly): DOMRectReadOnly {
  const isLarge = isGroup(element) && element.getElementsByTagName("*").length > LARGE;
  const parts = isLarge && !isNested(element) && isTight(element, asked) ? null : partsOf(element);
  if (parts) return boxAround(parts.flatMap(cornersOfPart));
  return hasSize(asked) ? asked : unseenBox(element);
}

/** Elements from which on a group is a layer, of which not every shape should be measured. */
const LARGE = 30;

/** Whether the browser's box fits the group: only at its edge can a turned part have made it too large. */
function isTight(group: SVGGraphicsElement, asked: DOMRectReadOnly): boolean {
  const near = (asked.width + asked.height) * 1e-4;
  const matrixOf = matricesTo(group);
  return (
    hasSize(asked) &&
    Array.from(group.querySelectorAll<SVGGraphicsElement>(MAY_TURN)).every((part) => {
      const matrix = part instanceof SVGGraphicsElement && matrixOf(part);
      if (!matrix || !(isTurned(matrix) || (part instanceof SVGUseElement && holdsAskew(part)))) return true;
      const { left, top, right, bottom } = boxUnder(askBrowser(part), matrix);
      return (
        left > asked.left + near &&
        top > asked.top + near &&
        right < asked.right - near &&
        bottom < asked.bottom - near
      );
    })
  );
}

/** Null for a single shape, and for a symbol's copy: how that fits is for the browser to say. */
function partsOf(element: SVGGraphicsElement): Part[] | null {
  if (element instanceof SVGUseElement) {
    const source = sourceOf(element);
    const { x, y } = offsetOf(element);
    const holder = source?.parentElement;
    const own = source && holder instanceof SVGGraphicsElement ? matrixBetween(source, holder) : null;
    return (
      source && [{ element: source, matrix: new DOMMatrix([1, 0, 0, 1, x, y]).multiply(own ?? undefined) }]
    );
  }
  if (!isGroup(element)) return null;
  const matrixOf = matricesTo(element);
  const parts = [...element.children].flatMap((child) => {
    const isDrawn = child instanceof SVGGraphicsElement && !child.matches(UNDRAWN);
    const matrix = isDrawn && getComputedStyle(child).display !== "none" ? matrixOf(child) : null;
    return isDrawn && matrix
      ? [{ element: child, matrix, isCarried: isTurned(matrix) && child.matches(MOVERS) }]
      : [];
  });
  return element.localName === "switch" ? parts.slice(0, 1) : parts;
}

/** What a `use` shows a copy of. */
function sourceOf(copy: SVGUseElement): SVGGraphicsElement | null {
  const source = elementNear(copy, copy.href.baseVal.replace(/^#/, ""));
  const isShape = source instanceof SVGGraphicsElement && !/^(?:symbol|svg)$/.test(source.localName);
  return isShape && !source.contains(copy) ? source : null;
}

/** Copies can hold each other by mistake: browsers draw no part within itself. */
const holders = new Set<Element>();

function cornersOfPart(part: Part): readonly Point[] {
  if (holders.has(part.element)) return [];
  holders.add(part.element);
  try {
    return cornersWithin(part);
  } finally {
    holders.delete(part.element);
  }
}

/** The corners of a box around the part, in the coordinates of what holds it; none where it draws nothing. */
function cornersWithin({ element, matrix, isCarried }: Part): readonly Point[] {
  const parts = isTurned(matrix) && !isCarried ? partsOf(element) : null;
  if (parts) return parts.flatMap((part) => cornersOfPart({ ...part, matrix: matrix.multiply(part.matrix) }));
  const box = boxOf(element);
  if (!hasSize(box) || (AREAS.has(element.localName) && !(box.width && box.height))) return [];
  const isOutline = isTurned(matrix) && element instanceof SVGGeometryElement;
  return cornersOf(isOutline ? outlineBox(element, matrix) : boxUnder(box, matrix));
}

/** Neither upright nor lying. */
function isTurned({ a, b, c, d }: DOMMatrixReadOnly): boolean {
  const none = 1e-5 * Math.max(Math.abs(a), Math.abs(b), Math.abs(c), Math.abs(d));
  const isZero = (share: number) => Math.abs(share) <= none;
  return !(isZero(b) && isZero(c)) && !(isZero(a) && isZero(d));
}

const hasSize = ({ width, height }: DOMRectReadOnly) => width > 0 || height > 0;
const isGroup = ({ localName }: Element) => GROUPS.has(localName);
const offsetOf = ({ x, y }: SVGUseElement | SVGForeignObjectElement): Point => ({
  x: x.baseVal.value,
  y: y.baseVal.value,
});
/** Browsers count the coordinates of a drawing within a drawing from different places. */
const isNested = (element: SVGGraphicsElement) =>
  element instanceof SVGSVGElement && element.ownerSVGElement !== null;
