/** Faster than this, in px per ms, an object has jumped, and meets nothing on its way. */
const FASTEST = 2.5;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** What an object has done since the last look, in px of the window. */
export interface Movement {
  /** Where its middle was; null when it was not seen before. */
  readonly from: Point | null;
  readonly to: Point;
  readonly ms: number;
  readonly width: number;
  readonly height: number;
}

export function middleOf({ x, y, width, height }: DOMRect): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

/**
 * Whether the object lies on a target or has crossed it, however thin that is. `moved` is how far the target has come
 * in the same time: what scrolls along together does not meet.
 */
export function meets({ from, to, ms, width, height }: Movement, target: DOMRect, moved: Point): boolean {
  // The object's middle in a box grown by the object is the object on the box itself.
  const [left, right] = [target.left - width / 2, target.right + width / 2];
  const [top, bottom] = [target.top - height / 2, target.bottom + height / 2];
  if (to.x > left && to.x < right && to.y > top && to.y < bottom) return true;
  if (!from) return false;
  const start = { x: from.x + moved.x, y: from.y + moved.y };
  if (Math.hypot(to.x - start.x, to.y - start.y) > FASTEST * Math.max(1, ms)) return false;
  const along = partWithin(start.x, to.x, left, right);
  const across = partWithin(start.y, to.y, top, bottom);
  return Math.max(along[0], across[0], 0) <= Math.min(along[1], across[1], 1);
}

/** Between which shares of a movement, 0 at its beginning and 1 at its end, a coordinate lies within its limits. */
function partWithin(from: number, to: number, low: number, high: number): readonly [number, number] {
  if (from === to) return from >= low && from <= high ? [0, 1] : [1, 0];
  const ends = [(low - from) / (to - from), (high - from) / (to - from)] as const;
  return [Math.min(...ends), Math.max(...ends)];
}
