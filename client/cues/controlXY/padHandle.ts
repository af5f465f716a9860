/*
 * Holds the state of one handle, a place and an angle, and draws from it. Whatever moves the
 * handle, be it a finger on its point, a finger on its knob or a place given from elsewhere,
 * changes that state first and then calls `show`, which sets the point, the knob and the label
 * together. Points come in the coordinates of the pad's ground and are carried over into those of
 * the groups where the elements are drawn.
 */
import { within01 } from "../../../common/within01.ts";
import {
  constrainRotation,
  denormalizeRotation,
  drawnAngle,
  normalizeRotation,
  rotationTowards,
} from "../../control/rotationMath.ts";
import type { Scope } from "../../core/scope.ts";
import type { HandlePlace } from "../../presets/xyPads.ts";
import { matrixBetween } from "../../score/boxes/drawnMatrix.ts";
import { svgElement } from "../../ui/svgElement.ts";
import type { Movable } from "./movable.ts";
import { type PadField, placeAt, pointAt } from "./padField.ts";
import type { KnobSettings } from "./padSettings.ts";

/** One point of a pad, and what turns it. */
export interface PadHandle {
  readonly id: string;
  readonly touch: Movable;
  readonly knob: Knob | null;
  readonly label: SVGTextElement | null;
  place(): HandlePlace;
  /** Without `p` it stays turned as it is. */
  putAt(place: HandlePlace): void;
  /** To a point on the pad's ground, or the nearest place within its bounds. */
  pullTo(point: DOMPointReadOnly): void;
  /** Towards a point on the pad's ground. */
  turnTo(point: DOMPointReadOnly): void;
  /** Its middle, in the coordinates of its own group. */
  middle(): DOMPoint;
}

export interface Knob extends Pick<KnobSettings, "mode" | "range"> {
  readonly movable: Movable;
}

interface Drawn {
  readonly id: string;
  readonly touch: Movable;
  readonly knob: Knob | null;
  readonly hasLabel: boolean;
}

const LABEL_GAP = 8;

export function makePadHandle(drawn: Drawn, field: PadField, scope: Scope): PadHandle {
  const { id, touch, knob } = drawn;
  // Null becomes undefined, with which `matrixTransform` leaves a point as it is.
  const toPaper = matrixBetween(field.ground, touch.paper) ?? undefined;
  const toKnob = (knob && matrixBetween(touch.paper, knob.movable.paper)) ?? undefined;
  const radius = Math.max(touch.box.width, touch.box.height) / 2;
  const label = drawn.hasLabel ? makeLabel(touch, scope) : null;
  // Kept as shares of the pad and not as a point: 0.5, 0.5 is its middle.
  let at = { x: 0.5, y: 0.5 };
  let angle = 0;

  const middle = () => pointAt(field, at).matrixTransform(toPaper);
  const place = (): HandlePlace =>
    knob ? { ...at, p: normalizeRotation(angle, knob.mode, knob.range) } : { ...at };

  function turn(wanted: number): void {
    // The present angle goes in as well, since the wanted one alone does not tell from which side
    // a stop was reached.
    if (knob) angle = constrainRotation(wanted, knob.mode, knob.range, angle);
  }

  function show(): void {
    const centre = middle();
    const degrees = drawnAngle(angle);
    // Without a knob no rotation is written at all, and the element keeps the one it was drawn
    // with.
    touch.put(centre, knob ? degrees : undefined);
    if (knob) {
      const radians = (degrees * Math.PI) / 180;
      // A point on the rim. As `y` grows downwards, 0 degrees is to the right and 90 below.
      const [x, y] = [centre.x + Math.cos(radians) * radius, centre.y + Math.sin(radians) * radius];
      knob.movable.put(new DOMPoint(x, y).matrixTransform(toKnob), degrees);
    }
    if (!label) return;
    // The text alone: a new node would count as a change of the drawing.
    label.firstChild!.nodeValue = Object.values(place())
      .map((value) => value.toFixed(2))
      .join(", ");
    label.setAttribute("x", String(centre.x));
    // Above the element's box, by a gap that is scaled to the drawing.
    label.setAttribute("y", String(centre.y - touch.box.height / 2 - LABEL_GAP * touch.unit));
  }

  show();
  return {
    id,
    touch,
    knob,
    label,
    place,
    middle,
    putAt({ x, y, p }) {
      // Places from outside may lie beyond the pad: an `x` of 1.2 becomes 1.
      at = { x: within01(x), y: within01(y) };
      if (knob && p !== undefined) turn(denormalizeRotation(p, knob.mode, knob.range));
      show();
    },
    pullTo(point) {
      at = placeAt(field, point);
      show();
    },
    turnTo(point) {
      // Both points have to be in the coordinates of the handle's group, or a turned group would
      // falsify the direction.
      turn(rotationTowards(point.matrixTransform(toPaper), middle()));
      show();
    },
  };
}

function makeLabel({ element, paper, unit }: Movable, scope: Scope): SVGTextElement {
  // The empty text node is the `firstChild` that `show` writes into.
  const label = svgElement("text", { class: "controlxy-label" }, new Text());
  label.style.setProperty("--unit", `${unit}px`);
  paper.insertBefore(label, element.nextSibling);
  scope.add(() => label.remove());
  return label;
}
