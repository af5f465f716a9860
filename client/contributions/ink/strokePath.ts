import type { Point } from "../scorePoints.ts";

/**
 * Draws a stroke as one smooth curve: each point bends the line between the middles beside it. What has been drawn stays as
 * it is while the pen goes on.
 */
export function buildPathD(points: readonly Point[]): string {
  const [first, ...others] = points;
  const last = others.pop();
  if (!first) return "";
  // With round caps, a line of no length is a dot.
  if (!last) return `M${say(first)}h0`;
  const bends = others.map(
    (point, index) => `Q${say(point)} ${say(middle(point, others[index + 1] ?? last))}`,
  );
  return `M${say(first)}${bends.join("")}Q${say(last)} ${say(last)}`;
}

function middle(one: Point, other: Point): Point {
  return { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 };
}

/** Writes a place, finer than any screen shows. */
function say({ x, y }: Point): string {
  return `${Math.round(x * 1000) / 1000} ${Math.round(y * 1000) / 1000}`;
}
