type Box = Pick<DOMRect, "x" | "y" | "width" | "height">;

/** Px that a text keeps from the edges of the window. */
const MARGIN = 8;

/** How far to move what reaches from `start` to `end` within `size`. Of what is too large, the beginning is seen. */
export function nudge(start: number, end: number, size: number): number {
  const back = Math.min(0, size - MARGIN - end);
  return Math.max(back, MARGIN - start) || 0;
}

/** How wide a text centred on `x` may be, so that it rather folds than leaves its place. */
export function roomAround(x: number, windowWidth: number): number {
  const toNearerEdge = Math.min(x, windowWidth - x);
  return Math.max((toNearerEdge - MARGIN) * 2, windowWidth * 0.4);
}

/** Whether the middle of the playhead stands over an area, along the score. Both edges belong to the area. */
export function isOver(playhead: Box, area: Box, isVertical: boolean): boolean {
  const [from, size] = isVertical ? (["y", "height"] as const) : (["x", "width"] as const);
  const middle = playhead[from] + playhead[size] / 2;
  return area[size] > 0 && middle >= area[from] && middle <= area[from] + area[size];
}

/** Heights of a teleprompter, in px. */
export interface ScrollShape {
  readonly box: number;
  /** The empty space above the text, and as much below it. */
  readonly padding: number;
  readonly text: number;
}

/** How far its column moves from the first line's coming to the last one's leaving. */
export function scrollLength({ box, padding, text }: ScrollShape): number {
  return Math.max(0, 2 * padding + text - box);
}

/** Where the column stands in a box of another shape, so that the same words are in the middle of it. */
export function keepReading(shift: number, before: ScrollShape, after: ScrollShape): number {
  const read = (shift - before.padding + before.box / 2) / before.text;
  const next = read * after.text + after.padding - after.box / 2;
  return Math.min(Math.max(0, next), scrollLength(after));
}
