import { boxOf } from "../../score/boxes/boxOf.ts";
import { isRendered } from "../../score/isRendered.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import type { LabelStyle } from "../animCfg.ts";

/** A point that stays with its shape, in the shape's own coordinates. */
interface PointOnShape {
  readonly shape: SVGGraphicsElement;
  readonly point: DOMPoint;
}

/** Tells in each frame where in the window something stands, in px, given the element's box there. */
export type Anchor = (box: DOMRect) => DOMPoint;

const SHAPES = "circle, ellipse, rect, line, polyline, polygon, path";

/** Where on its element a label stands. The outline is measured once, and not in each frame. */
export function makeAnchor(element: Element, mode: LabelStyle["anchorMode"]): Anchor {
  if (mode === "object" || mode === "center") return middleOf;
  let start: PointOnShape | null | undefined;
  return (box) => {
    start ??= element instanceof SVGGraphicsElement ? startOf(element, mode) : null;
    return (start && onScreen(start)) ?? middleOf(box);
  };
}

/** A point of a path, at a part 0..1 of its length. */
export function pointAlong(shape: SVGGeometryElement, part: number): PointOnShape {
  return { shape, point: DOMPoint.fromPoint(shape.getPointAtLength(part * shape.getTotalLength())) };
}

export function onScreen({ shape, point }: PointOnShape): DOMPoint | null {
  const matrix = screenMatrix(shape);
  return matrix && point.matrixTransform(matrix);
}

/** On a path its beginning or its middle, on other shapes the corner above left or the one across from it. */
function startOf(element: SVGGraphicsElement, mode: "pathStart" | "pathMidPoint"): PointOnShape {
  const shape = element.localName === "g" ? largestShape(element) : element;
  const isStart = mode === "pathStart";
  if (shape instanceof SVGPathElement) return pointAlong(shape, isStart ? 0 : 0.5);
  const { left, top, right, bottom } = boxOf(shape);
  return { shape, point: isStart ? new DOMPoint(left, top) : new DOMPoint(right, bottom) };
}

/** The first of equals; the group itself when it holds none. */
function largestShape(group: SVGGraphicsElement): SVGGraphicsElement {
  let largest = group;
  let size = -1;
  for (const shape of group.querySelectorAll<SVGGraphicsElement>(SHAPES)) {
    const { width, height } = boxOf(shape);
    if (width * height <= size || !isRendered(shape)) continue;
    largest = shape;
    size = width * height;
  }
  return largest;
}

function middleOf({ x, y, width, height }: DOMRect): DOMPoint {
  return new DOMPoint(x + width / 2, y + height / 2);
}
