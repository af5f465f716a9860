import { geometry } from "../state/geometry.ts";

/**
 * World units are the units of the playhead: the drawing's own, along the scroll axis, from the score's near
 * edge. They are the same on every screen, whatever its size and zoom.
 */

/** Where an element lies along the scroll axis, in world units. */
export interface WorldSpan {
  readonly start: number;
  readonly end: number;
}

/** How window pixels become world units at this moment. */
export interface ScoreRuler {
  readonly vertical: boolean;
  /** Window position of the score's near edge, in px. */
  readonly origin: number;
  readonly pixelsPerUnit: number;
}

/** Reads one layout box; null while no score is laid out. */
export function readScoreRuler(): ScoreRuler | null {
  const svg = geometry.scoreContainer?.querySelector("svg");
  if (!svg || !geometry.scoreWidth) return null;
  const box = svg.getBoundingClientRect();
  const vertical = geometry.scrollMode === "vertical";
  const pixelsPerUnit = (vertical ? box.height : box.width) / geometry.scoreWidth;
  return pixelsPerUnit > 0 ? { vertical, origin: vertical ? box.top : box.left, pixelsPerUnit } : null;
}

/** Reads one layout box: where the element is now, its animations included. */
export function measureSpan(element: Element, ruler: ScoreRuler): WorldSpan {
  return spanOfBox(element.getBoundingClientRect(), ruler);
}

export function spanOfBox(box: DOMRectReadOnly, ruler: ScoreRuler): WorldSpan {
  const [start, end] = ruler.vertical ? [box.top, box.bottom] : [box.left, box.right];
  return {
    start: (start - ruler.origin) / ruler.pixelsPerUnit,
    end: (end - ruler.origin) / ruler.pixelsPerUnit,
  };
}

/** The world position of the element's near edge along the scroll axis. */
export function worldLeftX(element: Element): number {
  return drawnSpan(element).start;
}

/** Where the playhead, playing forwards, comes to the element and where it leaves it. */
export function passageOf(element: Element): { readonly from: number; readonly to: number } {
  const { start, end } = drawnSpan(element);
  return geometry.scrollReversed ? { from: end, to: start } : { from: start, to: end };
}

export interface WorldCentre {
  readonly centerX: number;
  readonly halfW: number;
  /** World units for one unit of the element's parent, along the scroll axis. */
  readonly parentScaleX: number;
}

export function worldCenterX(element: Element): WorldCentre {
  const { start, end } = drawnSpan(element);
  const parent = element.parentElement && svgLocalMatrix(element.parentElement);
  const perUnit = parent ? Math.hypot(parent.a, parent.b) : 1;
  return {
    centerX: (start + end) / 2,
    halfW: (end - start) / 2,
    parentScaleX: perUnit * unitsPerDrawingUnit(drawingOf(element)),
  };
}

/** From the element's own coordinates to the drawing's, without the window's scale or the client's zoom. */
export function svgLocalMatrix(element: Element): DOMMatrix | null {
  const drawing = drawingOf(element);
  if (!drawing || !(element instanceof SVGGraphicsElement)) return null;
  const toScreen = element.getScreenCTM();
  const drawingToScreen = drawing.getScreenCTM();
  return toScreen && drawingToScreen
    ? DOMMatrix.fromMatrix(drawingToScreen).inverse().multiply(DOMMatrix.fromMatrix(toScreen))
    : null;
}

/** Whether the playhead has passed `x` in the direction of travel; no position is never passed. */
export function playheadIsPast(x: number | null, playheadX: number, reversed: boolean): boolean {
  if (x === null || !Number.isFinite(x)) return false;
  return reversed ? playheadX < x : playheadX > x;
}

function drawnSpan(element: Element): WorldSpan {
  const toWorld = worldAxisOf(element);
  if (!toWorld || !(element instanceof SVGGraphicsElement)) throw new Error("Not an element of a drawing");
  const { x, y, width, height } = element.getBBox();
  const corners = [
    toWorld(x, y),
    toWorld(x + width, y),
    toWorld(x, y + height),
    toWorld(x + width, y + height),
  ];
  return { start: Math.min(...corners), end: Math.max(...corners) };
}

/** Tells where points given in the element's own coordinates lie along the scroll axis, in world units. */
export function worldAxisOf(element: Element): ((x: number, y: number) => number) | null {
  const matrix = svgLocalMatrix(element);
  if (!matrix) return null;
  const drawing = drawingOf(element);
  const scale = unitsPerDrawingUnit(drawing);
  const box = drawing?.viewBox.baseVal;
  const { a, b, c, d, e, f } = matrix;
  return geometry.scrollMode === "vertical"
    ? (x, y) => (b * x + d * y + f - (box?.y ?? 0)) * scale
    : (x, y) => (a * x + c * y + e - (box?.x ?? 0)) * scale;
}

/** A score measured in millimetres is as many world units long, however its view box counts. */
function unitsPerDrawingUnit(drawing: SVGSVGElement | null): number {
  const box = drawing?.viewBox.baseVal;
  const length = geometry.scrollMode === "vertical" ? box?.height : box?.width;
  return length && geometry.scoreWidth ? geometry.scoreWidth / length : 1;
}

/** The outermost drawing around the element. */
export function drawingOf(element: Element): SVGSVGElement | null {
  let drawing: SVGSVGElement | null = null;
  for (let svg = element.closest("svg"); svg; svg = svg.parentElement?.closest("svg") ?? null) drawing = svg;
  return drawing;
}
