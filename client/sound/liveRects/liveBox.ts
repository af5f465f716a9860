/** The box of a live rectangle before it is moved, in units of the drawing. */
export interface LiveBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export type LiveEdge = "right" | "bottom" | "top";

const NARROWEST = 60;
const LOWEST = 40;
/** Units on either side of an edge that take hold of it. */
const REACH = 10;

/** The box once the hand has taken an edge to this place; the opposite edge stays. */
export function stretch(box: LiveBox, edge: LiveEdge, { x, y }: DOMPointInit): LiveBox {
  const [right = 0, down = 0] = [x, y];
  if (edge === "right") return { ...box, width: Math.max(NARROWEST, right - box.x) };
  if (edge === "bottom") return { ...box, height: Math.max(LOWEST, down - box.y) };
  const bottom = box.y + box.height;
  const top = Math.min(down, bottom - LOWEST);
  return { ...box, y: top, height: bottom - top };
}

/** What takes hold of an edge: half of it lies outside the box. */
export function gripOf({ x, y, width, height }: LiveBox, edge: LiveEdge): LiveBox {
  if (edge === "right") return { x: x + width - REACH, y, width: 2 * REACH, height };
  return { x, y: (edge === "top" ? y : y + height) - REACH, width, height: 2 * REACH };
}
