import type { Stage } from "../../animation/stage.ts";
import { centreOf, ensureAnimWrapper } from "../../animation/wrappers.ts";

/** Shares of the size in which the element was drawn, along its own sides. */
export interface Size {
  readonly x: number;
  readonly y: number;
}

export const AS_DRAWN: Size = { x: 1, y: 1 };

const placed = new WeakSet<Element>();

/** Makes the element so large, about its own middle. */
export function resize(element: SVGGraphicsElement, { x, y }: Size, hint = ""): SVGElement {
  const wrapper = ensureAnimWrapper(element);
  if (!placed.has(element)) {
    const centre = centreOf(element);
    if (centre) wrapper.style.transformOrigin = `${centre.x}px ${centre.y}px`;
    placed.add(element);
  }
  wrapper.style.transform = `scale(${x}, ${y})${hint}`;
  return wrapper;
}

/** Gives an element its own size again. By its next change, its drawing may be another, and its middle with it. */
export function putBack(element: SVGGraphicsElement): void {
  resize(element, AS_DRAWN);
  placed.delete(element);
}

export function channelsOf({ x, y }: Size) {
  return { sx: x, sy: y, uniform: (x + y) / 2 };
}

export function sendSize({ cfg: { uid, oscAddr }, send }: Stage, { x, y }: Size, norm?: number): void {
  send(() => {
    const size = { sx: x, sy: y, avg: (x + y) / 2, ...(norm !== undefined && { norm }) };
    return {
      message: { type: "osc_scale", uid, addr: oscAddr ?? `scale/${uid}`, ...size, timestamp: Date.now() },
      text: `sx:${x.toFixed(2)} sy:${y.toFixed(2)}`,
    };
  });
}
