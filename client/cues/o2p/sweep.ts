import { within01 } from "../../../common/within01.ts";
import { animationsOn } from "../../animation/registry.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import type { Point } from "../../score/paths/piece.ts";
import { svgLocalMatrix } from "../../score/worldCoords.ts";
import type { Traveller } from "./traveller.ts";

/** Where an object is on the square around the group that turns it: 0..1 across and down. */
export type Sweep = (place: Point) => Point;

/** Groups drawn around the origin turn about it. */
const AROUND_ORIGIN = 50;
const LOOKS = 32;

/** Null for an object that nothing turns. Reads boxes. `toDrawing` leads from the path's coordinates. */
export function sweepAround({ element, table }: Traveller, toDrawing: DOMMatrix): Sweep | null {
  const turning = turningGroup(element);
  const ofGroup = turning && svgLocalMatrix(turning);
  if (!turning || !ofGroup) return null;
  const { x, y, width, height } = boxOf(turning);
  if (width === 0 && height === 0) return null;
  const middle = new DOMPoint(x + width / 2, y + height / 2);
  const isAtOrigin = Math.abs(middle.x) < AROUND_ORIGIN && Math.abs(middle.y) < AROUND_ORIGIN;
  const centre = (isAtOrigin ? new DOMPoint() : middle).matrixTransform(ofGroup);
  const distances = Array.from({ length: LOOKS + 1 }, (_, look) => {
    const place = DOMPoint.fromPoint(table.at(look / LOOKS)).matrixTransform(toDrawing);
    return Math.hypot(place.x - centre.x, place.y - centre.y);
  });
  const radius = Math.max(...distances);
  if (!(radius > 0)) return null;
  const share = (place: number, of: number) => within01((place - of + radius) / (2 * radius));
  return (place) => ({ x: share(place.x, centre.x), y: share(place.y, centre.y) });
}

function turningGroup(element: Element): SVGGraphicsElement | null {
  for (let at = element.parentElement; at; at = at.parentElement) {
    if (!(at instanceof SVGGraphicsElement)) return null;
    const isTurned = at.style.transform.includes("rotate");
    if (isTurned || animationsOn(at).some(({ cfg }) => cfg.kind === "rotate")) return at;
  }
  return null;
}
