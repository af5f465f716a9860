import { within01 } from "../../../common/within01.ts";
import type { PathTable } from "../../score/pathTable.ts";
import type { WorldSpan } from "../../score/worldCoords.ts";

/** Screen px that the playhead may stand beside a lane and still be on it. */
const MARGIN_PX = 1.5;

/** How far along its lane the playhead is, 0 to 1; null while it is not on it. `scale`: px for a world unit. */
export function shareAlong({ start, end }: WorldSpan, playheadX: number, scale: number): number | null {
  const margin = MARGIN_PX / scale;
  if (playheadX < start - margin || playheadX > end + margin) return null;
  return end > start ? within01((playheadX - start) / (end - start)) : 0;
}

/**
 * How high the path is at a share of its length: 1 at the top of its box, 0 at the bottom. A flat line says neither,
 * and so stands in the middle. In a score that scrolls downwards, the right side is the high one.
 */
export function heightAt({ box, at }: PathTable, share: number, isVertical = false): number {
  const { x, y } = at(share);
  const [above, breadth] = isVertical ? [x - box.left, box.width] : [box.bottom - y, box.height];
  return breadth > 0 ? within01(above / breadth) : 0.5;
}

/** Share of its range by which a value must have changed since it was last told. */
const LEAST_CHANGE = 0.005;

export function isNews(
  value: number,
  last: number | null,
  { min, max }: { min: number; max: number },
): boolean {
  return last === null || Math.abs(value - last) >= LEAST_CHANGE * (Math.abs(max - min) || 1);
}
