import { authoredParent } from "../score/authoredParent.ts";
import { boxUnder } from "../score/boxes/boxAround.ts";
import { boxOf } from "../score/boxes/boxOf.ts";
import { shapeNamed } from "../score/drawnName.ts";
import { screenMatrix } from "../score/svgCoords.ts";
import type { ObservedAnimation } from "./offscreenRules.ts";
import { MOVER } from "./wrappers.ts";

/** A waypoint this far outside the window, in px, still has its object partly inside. */
const WAYPOINT_MARGIN = 60;

export function isOnScreen(element: Element): boolean {
  return meetsWindow(element.getBoundingClientRect());
}

/** Whether any stop of a moving object can be seen: its drawn place, one of its waypoints, or some of its path. */
export function isJourneyOnScreen(animation: ObservedAnimation): boolean {
  const { kind, el, cfg } = animation;
  const path = pathOf(animation);
  if (path) return isPathOnScreen(path);
  if (kind !== "trans" || !(el instanceof SVGGraphicsElement) || !Array.isArray(cfg.to)) return false;
  if (cfg.to.length === 0) return false;
  if (cfg.isScattered && isOnScreen(authoredParent(el) ?? el)) return true;
  return isHomeOnScreen(el) || cfg.to.some((waypoint: unknown) => isWaypointOnScreen(el, waypoint));
}

/** The path that an object travels along; null for anything else. */
export function pathOf({ kind, el, cfg }: ObservedAnimation): Element | null {
  return kind === "o2p" && typeof cfg.path === "string" ? shapeNamed(el, cfg.path) : null;
}

/** Whether a path is in the window. Those that only guide often lie on a hidden layer, where browsers give them no place. */
function isPathOnScreen(path: Element): boolean {
  if (path.getClientRects().length > 0 || !(path instanceof SVGGraphicsElement)) return isOnScreen(path);
  const matrix = screenMatrix(path);
  if (!matrix) return false;
  return meetsWindow(boxUnder(boxOf(path), matrix));
}

function isHomeOnScreen(element: SVGGraphicsElement): boolean {
  const mover = element.closest<SVGElement>(MOVER);
  const moved = /^(-?[\d.]+)px(?:\s+(-?[\d.]+)px)?$/.exec(mover?.style.translate ?? "");
  if (!moved) return false;
  const box = element.getBoundingClientRect();
  const matrix = element.ownerSVGElement?.getScreenCTM();
  const left = box.left - Number(moved[1]) * (matrix?.a ?? 1);
  const top = box.top - Number(moved[2] ?? 0) * (matrix?.d ?? 1);
  return meetsWindow({ left, top, right: left + box.width, bottom: top + box.height });
}

function isWaypointOnScreen(element: SVGGraphicsElement, waypoint: unknown): boolean {
  if (!Array.isArray(waypoint)) {
    const target = shapeNamed(element, String(waypoint));
    return target !== null && isOnScreen(target);
  }
  if (waypoint.length < 2) return false;
  const parent = (element.closest(MOVER) ?? element).parentElement;
  const matrix = screenMatrix(parent);
  if (!matrix) return false;
  const { x, y } = new DOMPoint(Number(waypoint[0]), Number(waypoint[1])).matrixTransform(matrix);
  const margin = WAYPOINT_MARGIN;
  return meetsWindow({ left: x - margin, top: y - margin, right: x + margin, bottom: y + margin });
}

function meetsWindow(box: { left: number; top: number; right: number; bottom: number }): boolean {
  return box.top < innerHeight && box.bottom > 0 && box.left < innerWidth && box.right > 0;
}
