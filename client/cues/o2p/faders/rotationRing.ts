import type { HitLabel } from "../../../animation/labels/hitLabels.ts";
import { drawnAngle } from "../../../control/rotationMath.ts";
import type { Scope } from "../../../core/scope.ts";
import { element } from "../../../ui/element.ts";
import { setAttributes, svgElement } from "../../../ui/svgElement.ts";

/** What a fader without a handle of its own is turned by. */
export interface RotationRing {
  /** What takes the finger: a band, so that the fader inside can be reached. */
  readonly hit: HTMLElement;
  /** In degrees from 7 o'clock. */
  show(angle: number): void;
}

/** Px between the fader and its ring. */
const GAP = 14;
const DOT = 5;
/** Px around the ring for the dot and a finger. */
const MARGIN = 9;
const SMALLEST_HOLE = 14;
/** What a finger holds inside, however small the fader is. */
const FINGER = 18;

/** Draws it around a fader of this size, in px. `stops` are the ends of its arc in degrees; null for a full turn. */
export function makeRotationRing(
  { area, uid }: HitLabel,
  { width, height }: DOMRectReadOnly,
  stops: readonly number[] | null,
  scope: Scope,
): RotationRing {
  const least = matchMedia("(pointer: coarse)").matches ? FINGER : 0;
  const fader = Math.max(width / 2, height / 2, least);
  const radius = fader + GAP;
  const half = radius + MARGIN;
  const hole = Math.max(SMALLEST_HOLE, fader + 4);
  const size = { width: `${2 * half}px`, height: `${2 * half}px` };

  const dot = svgElement("circle", { class: "velmora-rotation-dot", r: DOT });
  const ring = svgElement("circle", { r: radius, ...(stops && { "stroke-dasharray": "4 2" }) });
  const ticks = (stops ?? []).map((angle) => {
    const [from, to] = [pointOn(radius - 5, angle), pointOn(radius + 5, angle)];
    return svgElement("line", { x1: from.x, y1: from.y, x2: to.x, y2: to.y });
  });
  const viewBox = [-half, -half, 2 * half, 2 * half].join(" ");
  const holder = element("div", { class: "velmora-rotation-ring", "data-uid": uid });
  holder.append(svgElement("svg", { viewBox }, ring, ...ticks, dot));
  const hit = element("div", { class: "velmora-rotation-ring-hit", "data-uid": uid });
  const square = `M0 0H${2 * half}V${2 * half}H0Z`;
  const inside = `M${half - hole} ${half}a${hole} ${hole} 0 1 0 ${2 * hole} 0a${hole} ${hole} 0 1 0 ${-2 * hole} 0Z`;
  Object.assign(holder.style, size);
  Object.assign(hit.style, { ...size, clipPath: `path(evenodd, "${square}${inside}")` });
  // It goes where the label goes, and is seen when that is.
  area.append(holder, hit);
  scope.add(() => {
    holder.remove();
    hit.remove();
  });

  return {
    hit,
    show(angle) {
      const { x, y } = pointOn(radius, angle);
      setAttributes(dot, { cx: x, cy: y });
    },
  };
}

function pointOn(radius: number, angle: number): DOMPoint {
  const radians = (drawnAngle(angle) * Math.PI) / 180;
  return new DOMPoint(radius * Math.cos(radians), radius * Math.sin(radians));
}
