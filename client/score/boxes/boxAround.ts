import type { Point } from "../paths/piece.ts";

/** The upright box that holds all points; empty without any. */
export function boxAround(points: readonly Point[]): DOMRect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    [left, right] = [Math.min(left, x), Math.max(right, x)];
    [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
  }
  return left > right ? new DOMRect() : new DOMRect(left, top, right - left, bottom - top);
}

/** The upright box around one that a matrix turns. */
export function boxUnder(box: DOMRectReadOnly, matrix: DOMMatrixReadOnly): DOMRect {
  return boxAround(cornersOf(box).map(placedBy(matrix)));
}

export function cornersOf({ left, top, right, bottom }: DOMRectReadOnly): readonly Point[] {
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ];
}

/** Worked out by hand: a matrix makes an object of the browser's for each point, which takes many times as long. */
export function placedBy({ a, b, c, d, e, f }: DOMMatrixReadOnly): (point: Point) => Point {
  return ({ x, y }) => ({ x: a * x + c * y + e, y: b * x + d * y + f });
}
