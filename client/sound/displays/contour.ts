import type { Box } from "./plate.ts";

/** The `points` of a line through these values, evenly over the width; 1 is the upper edge, -1 the lower one. */
export function pointsOf(values: Float32Array, { x, y, width, height }: Box): string {
  const half = height / 2;
  const points = Array.from(values, (value, index) => {
    const along = x + (index * width) / values.length;
    return `${along.toFixed(1)},${(y + half - value * half).toFixed(1)}`;
  });
  return points.join(" ");
}
