/*
 * Measures and compares boxes in the drawing's own units, so that they do not depend on zoom or
 * scrolling. Boxes come from a ruler, which converts what the browser measures on the screen, or
 * from cutting up the view box; the other functions work on either kind. What counts as length
 * follows the scroll mode in the shared geometry state.
 */
import { geometry } from "../../state/geometry.ts";
import { screenMatrix } from "../svgCoords.ts";

/** In units of the drawing. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** Reads boxes for as long as nothing moves the score. */
export function rulerFor(drawing: SVGSVGElement): (element: Element) => Box {
  // Read once for all elements, while their boxes are read at each call: after a scroll the two
  // would no longer fit together. Only scale and shift are used, so the drawing must not be turned
  // or skewed.
  const { a, d, e, f } = screenMatrix(drawing)?.inverse() ?? new DOMMatrix();
  return (element) => {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    return { left: left * a + e, top: top * d + f, right: right * a + e, bottom: bottom * d + f };
  };
}

export function overlap(one: Box, other: Box): boolean {
  // Boxes that merely touch, such as 0 to 10 and 10 to 20, do not overlap.
  return one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;
}

export function isWithin(box: Box, around: Box): boolean {
  return (
    box.left >= around.left &&
    box.top >= around.top &&
    box.right <= around.right &&
    box.bottom <= around.bottom
  );
}

export function widened({ left, top, right, bottom }: Box, by: number): Box {
  return { left: left - by, top: top - by, right: right + by, bottom: bottom + by };
}

export function union(one: Box, other: Box): Box {
  return {
    left: Math.min(one.left, other.left),
    top: Math.min(one.top, other.top),
    right: Math.max(one.right, other.right),
    bottom: Math.max(one.bottom, other.bottom),
  };
}

/** True for what is not shown. */
export function isEmpty({ left, top, right, bottom }: Box): boolean {
  // Edges are compared with each other, not with 0, because the ruler shifts even an all-zero box.
  // A flat line still has a length and is not empty.
  return left === right && top === bottom;
}

/** Along the score. */
export function lengthOf({ left, top, right, bottom }: Box): number {
  return geometry.scrollMode === "vertical" ? bottom - top : right - left;
}

/** The drawing cut across its length. */
export function cut(drawing: SVGSVGElement, count: number): Box[] {
  const { x, y, width, height } = drawing.viewBox.baseVal;
  return Array.from({ length: count }, (_, index) => {
    // Neighbours share the same fraction, so no gap opens between them: a width of 900 in three
    // gives 0 to 300, 300 to 600 and 600 to 900.
    const [from, to] = [index / count, (index + 1) / count];
    return geometry.scrollMode === "vertical"
      ? { left: x, right: x + width, top: y + from * height, bottom: y + to * height }
      : { left: x + from * width, right: x + to * width, top: y, bottom: y + height };
  });
}
