/** Faster than this, in px per ms, an object has jumped, and meets nothing on its way. */
const FASTEST = 2.5;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where the middle of an object has come from since the last look, in px of the window. */
export interface Passage {
  /** Null when it was not seen before, or has jumped. */
  readonly from: Point | null;
  readonly to: Point;
  readonly width: number;
  readonly height: number;
}

export function passageTo(box: DOMRect, before: Point | null, ms: number): Passage {
  const { width, height } = box;
  const to = middleOf(box);
  const travel = before ? Math.hypot(to.x - before.x, to.y - before.y) : 0;
  return { from: travel <= FASTEST * Math.max(1, ms) ? before : null, to, width, height };
}

export function middleOf({ x, y, width, height }: DOMRect): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

/**
 * Whether the object lies on a target or has crossed it, however thin that is. `moved` is how far the target has come
 * in the same time: what scrolls along together does not meet.
 */
export function meets({ from, to, width, height }: Passage, target: DOMRect, moved: Point): boolean {
  // The object's middle in a box grown by the object is the object on the box itself.
  const [left, right] = [target.left - width / 2, target.right + width / 2];
  const [top, bottom] = [target.top - height / 2, target.bottom + height / 2];
  if (to.x > left && to.x < right && to.y > top && to.y < bottom) return true;
  if (!from) return false;
  const along = partWithin(from.x + moved.x, to.x, left, right);
  const across = partWithin(from.y + moved.y, to.y, top, bottom);
  return Math.max(along[0], across[0], 0) <= Math.min(along[1], across[1], 1);
}

/** Between which parts of the way, 0 at its beginning and 1 at its end, a coordinate lies within its limits. */
function partWithin(from: number, to: number, low: number, high: number): readonly [number, number] {
  if (from === to) return from >= low && from <= high ? [0, 1] : [1, 0];
  const ends = [(low - from) / (to - from), (high - from) / (to - from)] as const;
  return [Math.min(...ends), Math.max(...ends)];
}
