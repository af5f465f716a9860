/*
 * Makes playable pads out of the drawings found in a project, in two passes. `layOut` puts a copy
 * of the drawing and the buttons into a cell; `play` then measures the field, fits the copy into
 * it and builds the pad on it. All cells have to be laid out before the first `play`, since a
 * field's size depends on the others. What the first pass finds goes to the second as a
 * `ShownPad`.
 */
import type { Scope } from "../../core/scope.ts";
import { buildPad, elementWithin } from "../../cues/controlXY/buildPad.ts";
import type { PadSettings } from "../../cues/controlXY/padSettings.ts";
import { padPresets } from "../../presets/controlXYPresets.ts";
import { makeLauncherBar } from "../../presets/launcher/launcherBar.ts";
import { matrixBetween } from "../../score/boxes/drawnMatrix.ts";
import { keepReferencesApart } from "../../score/drawing/ownIds.ts";
import { prepareDrawing } from "../../score/drawing/prepareDrawing.ts";
import { boxWithin } from "../../score/svgCoords.ts";
import { element } from "../../ui/element.ts";
import { BEARERS, type DrawnPad } from "./findPads.ts";
import { stretchGround } from "./stretchGround.ts";

/** Of a matrix: less comes from rounding. */
const SLANT = 1e-6;

interface ShownPad {
  readonly settings: PadSettings;
  readonly field: HTMLElement;
  readonly copy: SVGSVGElement;
  readonly bounds: SVGGraphicsElement;
}

/** Lays out a pad with a copy of its drawing, of which no more is seen than the pad. `width` is that of its buttons. */
export function layOut(
  { settings, drawing, index, address }: DrawnPad,
  cell: HTMLElement,
  width: number,
  scope: Scope,
): ShownPad | null {
  const { uid, launcher } = settings;
  // The drawing itself stays untouched, so it can be laid out anew when the window changes.
  const copy = document.importNode(drawing, true);
  void prepareDrawing(copy, address);
  keepReferencesApart(copy);
  const field = element("div", { class: "pad-field" }, copy);
  cell.append(field);
  if (launcher) cell.append(makeLauncherBar(padPresets, uid, { ...launcher, width }, scope));
  // `index` was counted in the file's drawing, so the copy must still have the same bearers in the
  // same order.
  const bearer = copy.querySelectorAll(BEARERS)[index]!;
  const bounds = settings.bounds === null ? bearer : elementWithin(bearer, settings.bounds);
  if (bounds instanceof SVGGraphicsElement) return { settings, field, copy, bounds };
  // Without an element to bound it there is no pad: its cell goes, and the caller drops the null.
  cell.remove();
  return null;
}

/** Fits a pad that has its place into that, and gives it to the hands. */
export function play({ settings, field, copy, bounds }: ShownPad, scope: Scope): void {
  // What is not found becomes an empty list, which `flatMap` leaves out.
  const find = (id = "") => elementWithin(bounds, id) ?? [];
  const points = settings.handles.flatMap(({ id }) => find(id));
  const knobs = settings.handles.flatMap(({ knob }) => find(knob?.id));
  fill(field, copy, bounds, points, knobs);
  // The buttons already stand in the cell, put there by `layOut`.
  buildPad(bounds, { ...settings, launcher: null }, scope);
}

/** Gives the pad the shape of its field, unless it is drawn aslant, with room around it for handles on its edge. */
function fill(
  field: HTMLElement,
  copy: SVGSVGElement,
  bounds: SVGGraphicsElement,
  points: readonly SVGGraphicsElement[],
  knobs: readonly SVGGraphicsElement[],
): void {
  const { clientWidth, clientHeight } = field;
  const { x, y, width, height } = boxWithin(bounds, copy);
  // A handle on the edge sticks out by half its size, and a knob is given its whole size besides.
  const margin = largest(points, copy) / 2 + largest(knobs, copy);
  // The tighter direction decides. A pad of 200 by 200 with a margin of 10, in a field of 640 by
  // 440 px, gets min(2.9, 2) = 2.
  const scale = Math.min(clientWidth / (width + 2 * margin), clientHeight / (height + 2 * margin));
  const own = matrixBetween(bounds, copy);
  // The product is zero for a pad that is upright or turned by a quarter, and about 0.43 at 30
  // degrees.
  if (!own || Math.abs(own.a * own.b) > SLANT) {
    const [across, down] = [width + 2 * margin, height + 2 * margin];
    copy.setAttribute("viewBox", [x - margin, y - margin, across, down].join(" "));
    Object.assign(copy.style, { width: `${across * scale}px`, height: `${down * scale}px` });
    return;
  }
  // In the same example the field is 320 by 220 units, so the pad is stretched by 300 / 200 = 1.5
  // across and by 1 down. Its upper left corner stays in place.
  const [across, down] = [clientWidth / scale, clientHeight / scale];
  const stretch = new DOMMatrix()
    .translate(x, y)
    .scale((across - 2 * margin) / width, (down - 2 * margin) / height)
    .translate(-x, -y);
  stretchGround(copy, stretch, [...points, ...knobs]);
  copy.setAttribute("viewBox", [x - margin, y - margin, across, down].join(" "));
}

function largest(shapes: readonly SVGGraphicsElement[], copy: SVGSVGElement): number {
  const sizes = shapes
    .map((shape) => boxWithin(shape, copy))
    .map(({ width, height }) => Math.max(width, height));
  // The 0 keeps an empty list from giving minus infinity.
  return Math.max(0, ...sizes);
}
