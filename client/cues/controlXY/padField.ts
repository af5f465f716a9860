import { within01 } from "../../../common/within01.ts";
import { boxWithin, screenMatrix } from "../../score/svgCoords.ts";
import type { PointerPlace } from "../../ui/drag.ts";

/** Where the handles of a pad can go. Its coordinates are those of the group that its bounds are drawn in. */
export interface PadField {
  readonly ground: SVGGraphicsElement;
  readonly bounds: DOMRectReadOnly;
}

/** A place on a pad: 0..1 across, and 0..1 upwards. */
export interface FieldPlace {
  readonly x: number;
  readonly y: number;
}

export function measureField(element: SVGGraphicsElement, ground: SVGGraphicsElement): PadField {
  return { ground, bounds: boxWithin(element, ground) };
}

export function pointAt({ bounds }: PadField, { x, y }: FieldPlace): DOMPoint {
  return new DOMPoint(bounds.x + x * bounds.width, bounds.y + (1 - y) * bounds.height);
}

/** The nearest place to a point. */
export function placeAt({ bounds }: PadField, point: DOMPointReadOnly): FieldPlace {
  const share = (from: number, length: number) => (length > 0 ? within01(from / length) : 0.5);
  return { x: share(point.x - bounds.x, bounds.width), y: 1 - share(point.y - bounds.y, bounds.height) };
}

/** Where a finger is now: the score scrolls on under it, zooms, and turns with the tablet. */
export function pointUnder({ clientX, clientY }: PointerPlace, { ground }: PadField): DOMPoint | null {
  const matrix = screenMatrix(ground);
  return matrix && new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
}
