const SVG = "http://www.w3.org/2000/svg";

/** Points of one path: a longer one would be read anew from its beginning with each new point. */
const MOST_POINTS = 300;

/** Grains that nothing moves in one frame without having been faster than so before: it was put elsewhere. */
const LEAP = { grains: 30, faster: 6 };

/** The line that a pen leaves. What goes round and round lays its ink once. */
export interface Trail {
  /** `seconds` have passed since the point before. */
  to(x: number, y: number, seconds: number): void;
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
  /** Where the line under way has come to: the middle between its last two points. */
  let tip: Point | null = null;
  let speed = 0;

  const lay = (more: string) => {
    line += more;
    points += 1;
    path?.setAttribute("d", line);
  };
  const begin = (at: Point) => {
    if (!path || points >= MOST_POINTS) {
      path = document.createElementNS(SVG, "path");
      // A line is equally wide on every screen, at every zoom.
      path.setAttribute("vector-effect", "non-scaling-stroke");
      ink.append(path);
      line = "";
      points = 0;
    }
    lay(`M${write(at)}`);
  };
  const end = () => {
    if (tip && last) lay(`L${write(last)}`);
    tip = null;
  };
  const lift = () => {
    end();
    last = null;
  };
  return {
    to(x, y, seconds) {
      const distance = last ? Math.hypot(x - last.x, y - last.y) : 0;
      if (distance > LEAP.grains * grain && distance > LEAP.faster * speed * seconds) lift();
      else speed = seconds > 0 ? distance / seconds : 0;
      const place = `${Math.round(x / grain)},${Math.round(y / grain)}`;
      const isNew = !inked.has(place);
      inked.add(place);
      if (isNew && last) {
        if (!tip || points >= MOST_POINTS) begin(tip ?? last);
        // Round also where a slow screen has seen few points.
        tip = { x: (last.x + x) / 2, y: (last.y + y) / 2 };
        lay(`Q${write(last)} ${write(tip)}`);
      }
      // Up to where the ink lies already.
      else end();
      last = { x, y };
    },
    lift,
    wipe() {
      inked.clear();
      ink.replaceChildren();
      path = last = tip = null;
    },
  };
}
