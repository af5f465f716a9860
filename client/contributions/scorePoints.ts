import { screenMatrix } from "../score/svgCoords.ts";
import { unitsPerDrawingUnit } from "../score/worldCoords.ts";
import { scoreDrawing } from "../state/geometry.ts";
import type { PointerPlace } from "../ui/drag.ts";

/**
 * Three units in which a place on the score is said. World units, from the drawing's upper left corner, are what
 * contributions are kept in: they are the same on every screen. The drawing's own units are what elements in it are drawn
 * in. The window's px are what pointers say.
 */
export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Reads the layout once, for as many points as there are; null while no score is shown. */
export interface ScoreGrid {
  /** Px for one world unit. */
  readonly scale: number;
  /** World units for one unit of the drawing. */
  readonly perDrawingUnit: number;
  worldAt(place: PointerPlace): Point;
  /** Where a point of the world is in the drawing's own coordinates. */
  inDrawing(world: Point): Point;
  /** Where a point of the drawing is in the world. */
  inWorld(drawn: Point): Point;
  inWindow(world: Point): Point;
}

export function readScoreGrid(): ScoreGrid | null {
  const drawing = scoreDrawing();
  const toScreen = screenMatrix(drawing);
  if (!drawing || !toScreen?.a) return null;
  const toDrawing = toScreen.inverse();
  const { x: left = 0, y: top = 0 } = drawing.viewBox.baseVal ?? {};
  const perDrawingUnit = unitsPerDrawingUnit(drawing);
  const inDrawing = ({ x, y }: Point) => ({ x: left + x / perDrawingUnit, y: top + y / perDrawingUnit });
  const inWorld = ({ x, y }: Point) => ({ x: (x - left) * perDrawingUnit, y: (y - top) * perDrawingUnit });
  return {
    scale: toScreen.a / perDrawingUnit,
    perDrawingUnit,
    inDrawing,
    inWorld,
    worldAt: ({ clientX, clientY }) => inWorld(new DOMPoint(clientX, clientY).matrixTransform(toDrawing)),
    inWindow(world) {
      const { x, y } = DOMPoint.fromPoint(inDrawing(world)).matrixTransform(toScreen);
      return { x, y };
    },
  };
}
