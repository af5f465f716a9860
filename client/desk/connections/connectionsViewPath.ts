/** In window pixels. */
export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

export interface ArrowPath {
  readonly d: string;
  readonly middle: Point;
}

const HEAD_PX = 10;
/** Between the arrow's line and each side of its head, in radians. */
const HEAD_ANGLE = 0.45;

/**
 * A curved arrow from the border of one box to that of another. `bend` is its bow, as a share of its length:
 * arrows there and back, or several in one direction, lie apart. Null when the boxes touch.
 */
export function arrowBetween(from: Box, to: Box, bend: number): ArrowPath | null {
  const [one, other] = [centreOf(from), centreOf(to)];
  const bow = {
    x: (one.x + other.x) / 2 + (other.y - one.y) * bend,
    y: (one.y + other.y) / 2 - (other.x - one.x) * bend,
  };
  const start = borderTowards(from, bow);
  const end = borderTowards(to, bow);
  const isForward = (end.x - start.x) * (other.x - one.x) + (end.y - start.y) * (other.y - one.y) > 0;
  if (!isForward) return null;
  const direction = Math.atan2(end.y - bow.y, end.x - bow.x);
  const [left, right] = [direction - HEAD_ANGLE, direction + HEAD_ANGLE].map((angle) => ({
    x: end.x - HEAD_PX * Math.cos(angle),
    y: end.y - HEAD_PX * Math.sin(angle),
  }));
  return {
    d: `M${round(start)}Q${round(bow)} ${round(end)}M${round(left!)}L${round(end)}L${round(right!)}`,
    middle: { x: (start.x + 2 * bow.x + end.x) / 4, y: (start.y + 2 * bow.y + end.y) / 4 },
  };
}

/** Where the line from the middle of a box to a point leaves it; the point itself when it lies inside. */
function borderTowards(box: Box, point: Point): Point {
  const centre = centreOf(box);
  const [dx, dy] = [point.x - centre.x, point.y - centre.y];
  const share = Math.min(1, box.width / 2 / Math.abs(dx || 1e-9), box.height / 2 / Math.abs(dy || 1e-9));
  return { x: centre.x + dx * share, y: centre.y + dy * share };
}

function centreOf({ x, y, width, height }: Box): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

function round({ x, y }: Point): string {
  return `${x.toFixed(1)} ${y.toFixed(1)}`;
}
