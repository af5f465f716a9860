import { isRendered } from "../../score/isRendered.ts";
import { isOnScore, type WorldSpan, worldAxisOf, worldCenterX } from "../../score/worldCoords.ts";
import { onRescaled } from "../../state/geometry.ts";

/** Where an element was drawn, and how it is moved along the scroll axis. */
export interface PinHome {
  readonly span: WorldSpan;
  /** One world unit along the scroll axis, in the coordinates of the element's parent. */
  readonly unit: { readonly x: number; readonly y: number };
}

let homes = new WeakMap<Element, PinHome>();

/**
 * Measured once, at best before a scan draws anything, so that one layout serves all pins. Null for what is hidden,
 * and on a page, which lies still over the score.
 */
export function pinHomeOf(element: Element): PinHome | null {
  const home = homes.get(element) ?? measure(element);
  if (home) homes.set(element, home);
  return home;
}

export function forgetPinHome(element: Element): void {
  homes.delete(element);
}

function measure(element: Element): PinHome | null {
  const toWorld = element.parentElement && worldAxisOf(element.parentElement);
  const isShown = element instanceof SVGGraphicsElement && isRendered(element);
  if (!toWorld || !isShown || !isOnScore(element)) return null;
  const { centerX, halfW } = worldCenterX(element);
  const origin = toWorld(0, 0);
  const x = toWorld(1, 0) - origin;
  const y = toWorld(0, 1) - origin;
  const square = x * x + y * y;
  if (square === 0) return null;
  return { span: { start: centerX - halfW, end: centerX + halfW }, unit: { x: x / square, y: y / square } };
}

onRescaled(() => {
  homes = new WeakMap();
});
