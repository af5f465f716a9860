import type { Stage } from "../../animation/stage.ts";
import { centreOf, ensureAnimWrapper } from "../../animation/wrappers.ts";
import { velocityChannels } from "../../control/velocity.ts";
import { wrapAngle } from "./angles.ts";

/** Turns the group that an element's rotations write on, and tells the world of it. */

/** Shapes drawn around the origin, such as a clock's hand, turn about it and not about their own middle. */
const AROUND_ORIGIN = 50;

/** Degrees to which each element is turned. */
const angles = new WeakMap<Element, number>();

export function angleOf(element: Element): number {
  return angles.get(element) ?? 0;
}

export function turnTo(element: SVGGraphicsElement, degrees: number): void {
  const { style } = ensureAnimWrapper(element, "rotate");
  if (!angles.has(element)) {
    const { x, y } = centreOf(element) ?? new DOMPoint();
    const isAtOrigin = Math.abs(x) < AROUND_ORIGIN && Math.abs(y) < AROUND_ORIGIN;
    style.transformOrigin = isAtOrigin ? "0px 0px" : `${x}px ${y}px`;
  }
  angles.set(element, degrees);
  style.transform = `rotate(${degrees}deg)`;
}

/** Turns an element back. By its next turn, its drawing may have been changed, and its middle with it. */
export function putUpright(element: SVGGraphicsElement): void {
  turnTo(element, 0);
  angles.delete(element);
}

/** Says where the element stands; `turned` counts on past 360. `t` is how far its run is, `clock` the run's time in ms. */
export function reportAngle({ cfg, report, send }: Stage, turned: number, t: number, clock?: number): void {
  const angle = wrapAngle(turned);
  const { vel, tvel = 0 } = velocityChannels(cfg.kind, cfg.uid, cfg, turned, 0, 360, clock);
  report(t, { ...readings(angle), vel, tvel });
  sendAngle({ cfg, send }, angle);
}

export function sendAngle({ cfg: { uid, oscAddr }, send }: Pick<Stage, "cfg" | "send">, angle: number): void {
  send(() => {
    const { angle: deg, ...others } = readings(angle);
    const addr = oscAddr && { addr: oscAddr };
    return {
      message: { type: "osc_rotate", uid, deg, ...others, timestamp: Date.now(), ...addr },
      text: `deg:${deg.toFixed(1)}`,
    };
  });
}

function readings(angle: number) {
  return { angle, rad: (angle * Math.PI) / 180, norm: angle / 360 };
}
