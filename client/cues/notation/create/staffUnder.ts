import { screenMatrix } from "../../../score/svgCoords.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { type DrawnNotation, drawnNotations, notationOf } from "../hosts.ts";
import { editsOf } from "../savedEdits.ts";

/** A place on a stave that performers have written, in the notation's own units. */
export interface StaffPlace {
  readonly notation: DrawnNotation;
  readonly stave: number;
  /** In half spaces above the middle line. */
  readonly position: number;
  /** From where the first note can stand; far below 0 on the clef. */
  readonly at: number;
  readonly space: number;
}

/** Half spaces from the middle line to the furthest note: four ledger lines. */
const REACH = 12;
/** Staff spaces beyond the end of the lines where a note still belongs to them; they grow with it. */
const BEYOND = 4;

export function staffUnder(pointer: PointerPlace): StaffPlace | null {
  const places = drawnNotations()
    .filter(({ uid }) => editsOf(uid).written)
    .flatMap((notation) => notation.pitches.map((_, stave) => placeOn(notation, stave, pointer)))
    .filter((place) => place !== null && isOnStaff(place));
  const distance = (place: StaffPlace | null) => Math.abs(place?.position ?? REACH);
  return places.toSorted((one, other) => distance(one) - distance(other))[0] ?? null;
}

/** Where a pointer is, seen from a stave; null where the notation is not drawn. */
export function placeOn(
  { host, uid }: Pick<DrawnNotation, "host" | "uid">,
  stave: number,
  { clientX, clientY }: PointerPlace,
): StaffPlace | null {
  const notation = notationOf(host);
  const matrix = notation && screenMatrix(notation.group);
  const { written } = editsOf(uid);
  if (!matrix || !written) return null;
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
  const space = written.staffHeight / 4;
  const top = Number(notation.group.querySelector(`[data-stave-index="${stave}"]`)?.getAttribute("data-top"));
  const position = Math.round(2 * (2 - (y - top) / space));
  return { notation, stave, position, at: x - columnOf(notation, "data-first-note"), space };
}

function isOnStaff({ notation, position, at, space }: StaffPlace): boolean {
  const start = columnOf(notation, "data-first-note");
  const end = columnOf(notation, "data-end");
  return Math.abs(position) <= REACH && at + start >= -space && at + start <= end + BEYOND * space;
}

function columnOf({ group }: DrawnNotation, name: "data-first-note" | "data-end"): number {
  return Number(group.getAttribute(name));
}
