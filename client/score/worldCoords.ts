import { publish } from "../core/pageGlobals.ts";
import { geometry, scoreDrawing } from "../state/geometry.ts";
import { boxOf } from "./boxes/boxOf.ts";
import { drawnMatrix, matrixBetween } from "./boxes/drawnMatrix.ts";
import { isRendered } from "./isRendered.ts";

/**
 * World units are the units of the playhead: the drawing's own, along the scroll axis, from the score's near
 * edge. They are the same on every screen, whatever its size and zoom.
 */

/** Where an element lies along the scroll axis, in world units. */
export interface WorldSpan {
  readonly start: number;
  readonly end: number;
}

/** How the window maps to world units at this moment. */
export interface ScoreRuler {
  readonly vertical: boolean;
  readonly toWorld: DOMMatrixReadOnly;
}

/** Reads two things of layout; null while no score is laid out, as behind the start screen. */
export function readScoreRuler(): ScoreRuler | null {
  const drawing = scoreDrawing();
  const toScreen = drawing?.getClientRects().length ? drawing.getScreenCTM() : null;
  if (!drawing || !toScreen?.a || !geometry.scoreWidth) return null;
  const { x = 0, y = 0 } = drawing.viewBox.baseVal ?? {};
  const toWorld = new DOMMatrix()
    .scale(unitsPerDrawingUnit(drawing))
    .translate(-x, -y)
    .multiply(DOMMatrix.fromMatrix(toScreen).inverse());
  return { vertical: geometry.scrollMode === "vertical", toWorld };
}

/**
 * Where the element is now, its animations included; null for a shape that is hidden itself. Worked out from the drawing
 * and not from screen boxes, whose rounding differs from window to window. Reads two things of layout.
 */
export function measureSpan(element: Element, { vertical, toWorld }: ScoreRuler): WorldSpan | null {
  const isDrawn = element instanceof SVGGraphicsElement;
  const { x, y, width, height } = isDrawn ? boxOf(element) : element.getBoundingClientRect();
  if (!x && !y && !width && !height) return null;
  const { a: xx, b: xy, c: yx, d: yy, e, f } = (isDrawn && drawnMatrix(element)) || STRAIGHT;
  const [perX, perY, origin] = vertical
    ? [toWorld.b, toWorld.d, toWorld.f]
    : [toWorld.a, toWorld.c, toWorld.e];
  // Worked out by hand along the one axis that counts: a frame measures many cues, and matrices are slow.
  const [wide, high] = [(perX * xx + perY * xy) * width, (perX * yx + perY * yy) * height];
  const corner = perX * (xx * x + yx * y + e) + perY * (xy * x + yy * y + f) + origin;
  return {
    start: corner + Math.min(0, wide) + Math.min(0, high),
    end: corner + Math.max(0, wide) + Math.max(0, high),
  };
}

const STRAIGHT = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };

/** Where the playhead, playing forwards, comes to the element and where it leaves it; null for what is not drawn. */
export function playedSpanOf(element: Element): { readonly from: number; readonly to: number } | null {
  const ruler = isRendered(element) ? readScoreRuler() : null;
  const span = ruler && measureSpan(element, ruler);
  if (!span) return null;
  return geometry.scrollReversed ? { from: span.end, to: span.start } : { from: span.start, to: span.end };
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
  return drawing && element instanceof SVGGraphicsElement ? matrixBetween(element, drawing) : null;
}

/** Whether the playhead has passed `x` in the direction of travel; no position is never passed. */
export function playheadIsPast(x: number | null, playheadX: number, reversed: boolean): boolean {
  if (x === null || !Number.isFinite(x)) return false;
  return reversed ? playheadX < x : playheadX > x;
}

function drawnSpan(element: Element): WorldSpan {
  const toWorld = worldAxisOf(element);
  if (!toWorld || !(element instanceof SVGGraphicsElement)) throw new Error("Not an element of a drawing");
  const { x, y, width, height } = boxOf(element);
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
export function unitsPerDrawingUnit(drawing: SVGSVGElement | null): number {
  const box = drawing?.viewBox.baseVal;
  const length = geometry.scrollMode === "vertical" ? box?.height : box?.width;
  return length && geometry.scoreWidth ? geometry.scoreWidth / length : 1;
}

/** False for what stands on a page: it lies over the score and does not scroll, so the playhead never passes it. */
export function isOnScore(element: Element): boolean {
  return element.closest("#scrollStage") !== null;
}

/** The outermost drawing around the element. */
export function drawingOf(element: Element): SVGSVGElement | null {
  let drawing: SVGSVGElement | null = null;
  for (let svg = element.closest("svg"); svg; svg = svg.parentElement?.closest("svg") ?? null) drawing = svg;
  return drawing;
}

/** For project scripts: where the element is now, its animations included; 0 without a score. */
function spanNow(element: Element | null): WorldSpan {
  const ruler = readScoreRuler();
  return (element && ruler && measureSpan(element, ruler)) ?? { start: 0, end: 0 };
}

publish({
  getWorldX: (element: Element | null) => spanNow(element).start,
  getWorldWidth(element: Element | null) {
    const { start, end } = spanNow(element);
    return end - start;
  },
});
