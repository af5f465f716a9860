import { GLYPHS } from "./glyphs.ts";
import type { Ink } from "./ink.ts";
import type { Note } from "./stave.ts";

/** Half spaces between a mark off the staff and what lies under it. */
const GAP = 1;
const STAFF_EDGE = 4;

/**
 * The marks of a note, stacked from the head outwards: below it for notes under the middle line, above it for
 * the others. Those close to the head avoid the staff lines; the rest stand off the staff.
 */
export function stackArticulations(note: Note, x: number, space: number): Ink[] {
  const side = note.position < 0 ? -1 : 1;
  // Half spaces above the middle line, counted outwards on the side of each stack.
  const edges = { head: side * note.position + 1, top: note.position + 1 };
  return note.articulations.map(({ above, below, place }) => {
    const upwards = place === "top" || side === 1;
    const name = upwards ? above : below;
    const [left, top, right, bottom] = GLYPHS[name].box;
    const stack = place === "top" && side === -1 ? "top" : "head";
    const height = 2 * (bottom - top);
    const middle =
      place === "close" ? nextSpace(edges[stack]) : Math.max(edges[stack], STAFF_EDGE) + GAP + height / 2;
    edges[stack] = place === "close" ? middle + 1 : middle + height / 2;
    const y = (STAFF_EDGE - (upwards ? middle : -middle)) / 2;
    return {
      kind: "glyph",
      name,
      x: x - ((left + right) / 2) * space,
      y: (y - (top + bottom) / 2) * space,
      space,
    };
  });
}

/** The next middle beyond an edge that lies in a space, or anywhere off the staff. */
function nextSpace(edge: number): number {
  const middle = edge + 1;
  return middle <= STAFF_EDGE && middle % 2 === 0 ? middle + 1 : middle;
}
