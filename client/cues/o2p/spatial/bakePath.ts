import type { Trajectory } from "./trajectories.ts";

/** A round field of the drawing. */
export interface FieldBounds {
  readonly cx: number;
  readonly cy: number;
  readonly radius: number;
}

/** Draws a trajectory into a field, as path data that an object can travel on. */
export function bakePath(
  trajectory: Trajectory,
  { cx, cy, radius }: FieldBounds,
  mode = "plan",
  steps = 100,
): string {
  const count = Math.max(1, steps);
  return Array.from({ length: count + 1 }, (_, index) => {
    const { azi, elev, dist } = trajectory(index / count);
    const away = (mode === "dome" ? 1 - elev / 90 : dist) * radius;
    const angle = (azi * Math.PI) / 180;
    const [x, y] = [cx + away * Math.sin(angle), cy - away * Math.cos(angle)];
    return `${index === 0 ? "M" : "L"} ${x.toFixed(2)} ${y.toFixed(2)}`;
  }).join(" ");
}
