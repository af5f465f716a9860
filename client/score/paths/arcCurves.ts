import type { Curve, Point } from "./piece.ts";

export interface Arc {
  readonly rx: number;
  readonly ry: number;
  /** Degrees by which the ellipse is turned. */
  readonly turn: number;
  readonly isLarge: boolean;
  readonly isClockwise: boolean;
}

/** An arc as cubic curves of at most a quarter turn; none where it is a straight line. */
export function arcCurves(from: Point, to: Point, arc: Arc): Curve[] {
  const turn = (arc.turn * Math.PI) / 180;
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  // Half the chord, in the ellipse's own directions.
  const [dx, dy] = [(from.x - to.x) / 2, (from.y - to.y) / 2];
  const [x, y] = [cos * dx + sin * dy, cos * dy - sin * dx];
  let [rx, ry] = [Math.abs(arc.rx), Math.abs(arc.ry)];
  if (rx === 0 || ry === 0 || (dx === 0 && dy === 0)) return [];
  // Too small an ellipse grows until it reaches both ends.
  const reach = Math.max(1, Math.hypot(x / rx, y / ry));
  [rx, ry] = [rx * reach, ry * reach];
  const [ux, uy] = [x / rx, y / ry];
  const away = Math.sqrt(Math.max(0, 1 / (ux * ux + uy * uy) - 1));
  // The middle of the unit circle that the ellipse is in its own directions.
  const [mx, my] = arc.isLarge === arc.isClockwise ? [-away * uy, away * ux] : [away * uy, -away * ux];
  const first = Math.atan2(uy - my, ux - mx);
  const wayTo = Math.atan2(-uy - my, -ux - mx) - first;
  const isShort = arc.isClockwise ? wayTo > 0 : wayTo < 0;
  const sweep = isShort ? wayTo : wayTo + (arc.isClockwise ? 2 : -2) * Math.PI;

  const place = (px: number, py: number): Point => {
    const [ex, ey] = [rx * (px + mx), ry * (py + my)];
    return { x: (from.x + to.x) / 2 + cos * ex - sin * ey, y: (from.y + to.y) / 2 + sin * ex + cos * ey };
  };
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9));
  const step = sweep / count;
  const handle = (4 / 3) * Math.tan(step / 4);
  return Array.from({ length: count }, (_, index): Curve => {
    const [begin, end] = [first + index * step, first + (index + 1) * step];
    const [c0, s0, c1, s1] = [Math.cos(begin), Math.sin(begin), Math.cos(end), Math.sin(end)];
    return [
      place(c0 - handle * s0, s0 + handle * c0),
      place(c1 + handle * s1, s1 - handle * c1),
      index === count - 1 ? to : place(c1, s1),
    ];
  });
}
