export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Two handles and the end. */
export type Curve = readonly [first: Point, second: Point, to: Point];

/** A piece of a path in absolute coordinates. */
export interface Piece {
  readonly from: Point;
  /** Null for a straight line. */
  readonly handles: readonly [Point, Point] | null;
  readonly to: Point;
}
