import { within01 } from "../../../common/within01.ts";
import type { Stroke } from "../annotations.ts";
import type { Point } from "../scorePoints.ts";

/** The stroke that passes nearest to a place, within reach; lengths are units of the drawing. */
export function nearestStroke(strokes: readonly Stroke[], place: Point, reach: number): Stroke | null {
  let nearest: Stroke | null = null;
  let shortest = reach;
  for (const item of strokes) {
    const { points } = item.stroke;
    for (const [index, point] of points.entries()) {
      const distance = distanceToLine(place, point, points[index + 1] ?? point);
      if (distance > shortest) continue;
      nearest = item;
      shortest = distance;
    }
  }
  return nearest;
}

function distanceToLine({ x, y }: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const along = ((x - from.x) * dx + (y - from.y) * dy) / (dx * dx + dy * dy || 1);
  const share = within01(along);
  return Math.hypot(x - from.x - share * dx, y - from.y - share * dy);
}
