const SVG = "http://www.w3.org/2000/svg";

/** Points of one path: a longer one would be read anew from its beginning with each new point. */
const MOST_POINTS = 300;

/** The line that a pen leaves. What goes round and round lays its ink once. */
export interface Trail {
  to(x: number, y: number): void;
  /** The next point begins a new line. */
  lift(): void;
  wipe(): void;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

const write = ({ x, y }: Point) => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** Two points within `grain` are one. */
export function makeTrail(ink: SVGGElement, grain: number): Trail {
  const inked = new Set<string>();
  let path: SVGPathElement | null = null;
  let line = "";
  let points = 0;
  let last: Point | null = null;
  let isDrawing = false;

  const lay = (from: Point, to: Point) => {
    if (!path || points >= MOST_POINTS) {
      path = document.createElementNS(SVG, "path");
      // As wide on every screen, at every zoom.
      path.setAttribute("vector-effect", "non-scaling-stroke");
      ink.append(path);
      [line, points, isDrawing] = ["", 0, false];
    }
    // Round also where a slow screen has seen few points: from middle to middle, by way of the point between.
    const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
    line += `${isDrawing ? "" : `M${write(from)}`}Q${write(from)} ${write(middle)}`;
    points += 1;
    path.setAttribute("d", line);
  };
  return {
    to(x, y) {
      const place = `${Math.round(x / grain)},${Math.round(y / grain)}`;
      const point = { x, y };
      const isNew = !inked.has(place);
      inked.add(place);
      if (isNew && last) lay(last, point);
      isDrawing = isNew && last !== null;
      last = point;
    },
    lift() {
      last = null;
      isDrawing = false;
    },
    wipe() {
      inked.clear();
      ink.replaceChildren();
      path = null;
      last = null;
    },
  };
}
