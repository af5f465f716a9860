import { within01 } from "../../common/within01.ts";
import { boxAround } from "./boxes/boxAround.ts";
import { readPathData } from "./paths/pathData.ts";
import type { Piece, Point } from "./paths/piece.ts";
import { shapeData } from "./paths/shapeData.ts";

export interface PathPoint extends Point {
  /** Where the path leads there, in degrees: 0 to the right, growing clockwise on the screen, -180 to 180. */
  readonly angle: number;
}

/** A path by its length: 0 at its beginning, 1 at its end. Coordinates are the path's own. */
export interface PathTable {
  readonly length: number;
  /** Its end is its beginning. */
  readonly isClosed: boolean;
  readonly box: DOMRectReadOnly;
  /** Beyond its ends it gives these. */
  at(t: number): PathPoint;
  /** The place on the path that is closest to a point; of several the first. */
  nearest(x: number, y: number): number;
}

/** By shape, with the outline that it was made of. */
const tables = new WeakMap<SVGGeometryElement, { readonly data: string; readonly table: PathTable }>();
const lines = new WeakMap<SVGGeometryElement, { readonly data: string; readonly table: PathTable }>();

/**
 * Flattens a path once. The browser goes through all of its curves for each point that it is asked for, up to a few
 * milliseconds; this takes a microsecond, and gives the same in every browser.
 */
export function pathTable(path: SVGGeometryElement): PathTable {
  return known(tables, path, makeTable);
}

/** A path for what a hand moves along it: a single line counts once, even if a `Z` leads back over it. */
export function handTable(path: SVGGeometryElement): PathTable {
  return known(lines, path, (pieces) => makeTable(isLineAndBack(pieces) ? pieces.slice(0, 1) : pieces));
}

function known(
  cache: typeof tables,
  path: SVGGeometryElement,
  make: (pieces: readonly Piece[]) => PathTable,
): PathTable {
  const data = shapeData(path);
  const before = cache.get(path);
  if (before?.data === data) return before.table;
  const table = make(readPathData(data));
  cache.set(path, { data, table });
  return table;
}

function isLineAndBack([out, back, ...more]: readonly Piece[]): boolean {
  if (!out || !back || more.length > 0 || out.handles || back.handles) return false;
  return isSame(out.to, back.from) && isSame(out.from, back.to);
}

function isSame(one: Point, other: Point): boolean {
  return one.x === other.x && one.y === other.y;
}

/** Two ends that lie closer together than this are one, in the path's units. */
const CLOSED_WITHIN = 1;

/** A straight part of the flattened path. */
interface Part {
  readonly from: Point;
  readonly to: Point;
  /** Length of the path before it, and its own. */
  readonly before: number;
  readonly length: number;
  /** Radians at its ends: on a curve the heading turns evenly, and at a corner it jumps. */
  readonly heading: number;
  readonly turn: number;
}

function makeTable(pieces: readonly Piece[]): PathTable {
  const parts: Part[] = [];
  let length = 0;
  for (const piece of pieces)
    for (const { from, to, heading, turn } of flatten(piece)) {
      const own = Math.hypot(to.x - from.x, to.y - from.y);
      if (own === 0) continue;
      parts.push({ from, to, before: length, length: own, heading, turn });
      length += own;
    }
  const first = pieces[0]?.from ?? { x: 0, y: 0 };
  const last = pieces.at(-1)?.to ?? first;

  const partAt = (distance: number): Part | undefined => {
    let [low, high] = [0, parts.length - 1];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (parts[middle]!.before <= distance) low = middle;
      else high = middle - 1;
    }
    return parts[low];
  };

  return {
    length,
    isClosed: length > 0 && Math.hypot(last.x - first.x, last.y - first.y) < CLOSED_WITHIN,
    box: boxAround(parts.length > 0 ? [first, ...parts.flatMap(({ from, to }) => [from, to])] : [first]),
    at(t) {
      const distance = within01(t || 0) * length;
      const part = partAt(distance);
      if (!part) return { ...first, angle: 0 };
      const { from, to, heading, turn } = part;
      const share = Math.min(1, (distance - part.before) / part.length);
      return {
        x: from.x + (to.x - from.x) * share,
        y: from.y + (to.y - from.y) * share,
        angle: toDegrees(heading + turn * share),
      };
    },
    nearest(x, y) {
      let [best, found] = [Number.POSITIVE_INFINITY, 0];
      for (const { from, to, before, length: own } of parts) {
        const [dx, dy] = [to.x - from.x, to.y - from.y];
        const share = within01(((x - from.x) * dx + (y - from.y) * dy) / (own * own));
        const away = Math.hypot(from.x + dx * share - x, from.y + dy * share - y);
        if (away >= best) continue;
        best = away;
        found = before + own * share;
      }
      return length > 0 ? found / length : 0;
    },
  };
}

/** How far a flat part may lie beside its curve, in the path's units. */
const TOLERANCE = 0.01;
const FEWEST_PARTS = 8;
const MOST_PARTS = 256;

function* flatten({ from, handles, to }: Piece): Generator<Omit<Part, "before" | "length">> {
  if (!handles) {
    yield { from, to, heading: Math.atan2(to.y - from.y, to.x - from.x), turn: 0 };
    return;
  }
  const points = [from, ...handles, to] as const;
  const count = countParts(points);
  let [start, heading] = [from, headingAt(points, 0)];
  for (let index = 1; index <= count; index++) {
    const end = index === count ? to : curvePoint(points, index / count);
    const next = headingAt(points, index / count);
    // The shorter way round.
    const turn = Math.atan2(Math.sin(next - heading), Math.cos(next - heading));
    yield { from: start, to: end, heading, turn };
    [start, heading] = [end, next];
  }
}

type CurvePoints = readonly [Point, Point, Point, Point];

function countParts([a, b, c, d]: CurvePoints): number {
  const bend = Math.max(
    Math.hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y),
    Math.hypot(b.x - 2 * c.x + d.x, b.y - 2 * c.y + d.y),
  );
  return Math.min(MOST_PARTS, Math.max(FEWEST_PARTS, Math.ceil(Math.sqrt((0.75 * bend) / TOLERANCE))));
}

function curvePoint([a, b, c, d]: CurvePoints, t: number): Point {
  const u = 1 - t;
  const [wa, wb, wc, wd] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
  return { x: wa * a.x + wb * b.x + wc * c.x + wd * d.x, y: wa * a.y + wb * b.y + wc * c.y + wd * d.y };
}

/** Radians. Where a handle lies on its end, the curve leads to the next point that lies elsewhere. */
function headingAt([a, b, c, d]: CurvePoints, t: number): number {
  const u = 1 - t;
  const [wa, wb, wc] = [u * u, 2 * u * t, t * t];
  const dx = wa * (b.x - a.x) + wb * (c.x - b.x) + wc * (d.x - c.x);
  const dy = wa * (b.y - a.y) + wb * (c.y - b.y) + wc * (d.y - c.y);
  if (Math.hypot(dx, dy) > 1e-9) return Math.atan2(dy, dx);
  const [near, far] = t < 0.5 ? [a, isSame(a, c) ? d : c] : [isSame(b, d) ? a : b, d];
  return Math.atan2(far.y - near.y, far.x - near.x);
}

function toDegrees(radians: number): number {
  const degrees = (radians * 180) / Math.PI;
  return degrees > 180 ? degrees - 360 : degrees <= -180 ? degrees + 360 : degrees;
}
