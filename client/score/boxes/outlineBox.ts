import { readPathData } from "../paths/pathData.ts";
import type { Point } from "../paths/piece.ts";
import { shapeData } from "../paths/shapeData.ts";
import { boxAround, placedBy } from "./boxAround.ts";

type CurvePoints = readonly [Point, Point, Point, Point];
type Four = readonly [number, number, number, number];

/** The tightest upright box around what a matrix makes of a shape's outline. */
export function outlineBox(shape: SVGGeometryElement, matrix = new DOMMatrixReadOnly()): DOMRect {
  const place = placedBy(matrix);
  const points = readPathData(shapeData(shape)).flatMap(({ from, handles, to }) => {
    const ends = [place(from), place(to)] as const;
    return handles ? [...ends, ...bulges([ends[0], place(handles[0]), place(handles[1]), ends[1]])] : ends;
  });
  return boxAround(points);
}

/** Where a curve turns back, across or down. */
function bulges(curve: CurvePoints): Point[] {
  const [p, q, r, s] = curve;
  return [...turnsOf([p.x, q.x, r.x, s.x]), ...turnsOf([p.y, q.y, r.y, s.y])]
    .filter((t) => t > 0 && t < 1)
    .map((t) => ({ x: along(curve, "x", t), y: along(curve, "y", t) }));
}

/** Where something turns back that runs from the first number to the last, drawn towards the others between. */
function turnsOf([p, q, r, s]: Four): number[] {
  const [a, b, c] = [s - p + 3 * (q - r), 2 * (p - 2 * q + r), q - p];
  if (Math.abs(a) < 1e-9) return [-c / b];
  const root = Math.sqrt(b * b - 4 * a * c);
  return [(-b + root) / (2 * a), (-b - root) / (2 * a)];
}

function along([p, q, r, s]: CurvePoints, side: "x" | "y", t: number): number {
  const u = 1 - t;
  return u * u * u * p[side] + 3 * u * t * (u * q[side] + t * r[side]) + t * t * t * s[side];
}
