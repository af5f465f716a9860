import { centreOf, ensureCarriage } from "../../animation/wrappers.ts";
import type { Scope } from "../../core/scope.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import type { Point } from "../../score/paths/piece.ts";
import { type PathPoint, type PathTable, pathTable } from "../../score/pathTable.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { pathNear, watchGround } from "./ground.ts";
import type { Turn } from "./pathPlan.ts";

/** An element on its path. Whatever puts it elsewhere does it here: its run, a hand, another page. */
export interface Traveller {
  readonly element: SVGGraphicsElement;
  readonly path: SVGGeometryElement;
  readonly table: PathTable;
  /** Where on the path it is, 0..1, and that place in the path's own coordinates. */
  readonly t: number;
  readonly point: PathPoint;
  /** The position that is nearest to where it was drawn. */
  readonly drawnAt: number;
  /** Puts its middle on the path. */
  moveTo(t: number): PathPoint;
  /** Takes it off the path, to a point in the path's coordinates, until it is moved along it again. */
  takeOff(to: Point): void;
  /** Turns what turns for itself. It shows with the next move. */
  spin(degrees: number): void;
}

interface Journey {
  /** The id of the path. */
  readonly path: string;
  readonly turn: Turn;
  /** Left out, the path is taken as it is drawn. */
  readonly measure?: (path: SVGGeometryElement) => PathTable;
}

const travellers = new WeakMap<Element, { readonly traveller: Traveller; readonly scope: Scope }>();
/** Degrees to which each element has turned for itself: it never turns back. */
const spun = new WeakMap<Element, number>();

export function travellerOf(element: Element): Traveller | undefined {
  return travellers.get(element)?.traveller;
}

/** Leaves the element where it was drawn. */
export function endWay(element: Element): void {
  travellers.get(element)?.scope.dispose();
}

/** Gives an element its path, until its cues go. Null, after a warning, when its drawing has none of that id. */
export function giveWay(element: SVGGraphicsElement, { path: id, turn, measure }: Journey): Traveller | null {
  endWay(element);
  const path = pathNear(element, id);
  if (!path) {
    console.warn("[o2p] Initial position: path not found:", id);
    return null;
  }
  const centre = centreOf(element);
  if (!centre) console.warn("[o2p] captureOriginalCenter: invalid or zero-area bbox for", element);
  const { x: cx, y: cy } = centre ?? { x: 0, y: 0 };
  const scope = scopeOf(element).child();
  const carriage = ensureCarriage(element);
  const table = (measure ?? pathTable)(path);
  const at = { t: 0, point: table.at(0) };
  let isOff: Point | null = null;

  const show = () => {
    const { x: px, y: py } = isOff ?? at.point;
    // Sixty times a second for each object: worked out by hand, this leaves no garbage.
    const { a, b, c, d, e, f } = ground.matrix;
    const [x, y] = [a * px + c * py + e, b * px + d * py + f];
    const angle = isOff ? null : angleOf(turn, at.point.angle, spun.get(element) ?? 0);
    const turned = angle === null ? "" : ` rotate(${angle}, ${cx}, ${cy})`;
    carriage.setAttribute("transform", `translate(${x - cx}, ${y - cy})${turned}`);
  };
  const ground = watchGround(element, path, { signal: scope.signal, onChange: show });
  scope.add(() => {
    travellers.delete(element);
    carriage.removeAttribute("transform");
  });

  const findDrawnPlace = () => {
    const middle = new DOMPoint(cx, cy).matrixTransform(DOMMatrix.fromMatrix(ground.matrix).inverse());
    const t = table.nearest(middle.x, middle.y);
    const { x, y } = table.at(t);
    const { width, height } = boxOf(element);
    if (Math.hypot(x - middle.x, y - middle.y) > Math.hypot(width, height))
      console.warn(
        `[o2p] start:auto — object is not on path "${id}", snapping to nearest point (t=${t.toFixed(3)})`,
      );
    return t;
  };
  let drawnAt: number | undefined;

  const traveller: Traveller = {
    element,
    path,
    table,
    get t() {
      return at.t;
    },
    get point() {
      return at.point;
    },
    get drawnAt() {
      drawnAt ??= findDrawnPlace();
      return drawnAt;
    },
    moveTo(t) {
      isOff = null;
      Object.assign(at, { t, point: table.at(t) });
      show();
      return at.point;
    },
    takeOff(to) {
      isOff = to;
      show();
    },
    // A speed from outside may be any number, and after it a degree has to count again.
    spin: (degrees) => void spun.set(element, ((spun.get(element) ?? 0) + degrees) % 360),
  };
  travellers.set(element, { traveller, scope });
  return traveller;
}

/** In degrees; null for what keeps its own. */
function angleOf(turn: Turn, heading: number, own: number): number | null {
  switch (turn.type) {
    case "none":
      return null;
    case "heading":
      return heading + turn.offset;
    case "fixed":
      return turn.angle;
    case "spin":
      return own;
  }
}
