import { within01 } from "../../../common/within01.ts";
/** Where a run stands in its list: on the way to the item at `index`. */
export interface ListPlace {
  readonly index: number;
  readonly direction: 1 | -1;
  /** Passes through the list that are over. */
  readonly passes: number;
}

export const LIST_START: ListPlace = { index: 0, direction: 1, passes: 0 };

/** Round and round, or there and back: the item at which a pass ends is the first one of the next. */
export function nextPlace(
  { index, direction, passes }: ListPlace,
  length: number,
  turns: boolean,
): ListPlace {
  const next = index + direction;
  if (next >= 0 && next < length) return { index: next, direction, passes };
  if (turns) return { index, direction: direction === 1 ? -1 : 1, passes: passes + 1 };
  return { index: 0, direction: 1, passes: passes + 1 };
}

/** The place as a share 0..1 of one pass through the list, by which pages of the room compare where they are. */
export function phaseOf({ index, direction }: ListPlace, progress: number, length: number): number {
  return (direction === 1 ? index + progress : index + 1 - progress) / length;
}

/** The place at a phase, and how far on the way to its item it is. */
export function placeAt(
  phase: number,
  direction: number,
  length: number,
): { readonly place: ListPlace; readonly progress: number } {
  const along = within01(phase) * length;
  if (direction < 0) {
    const index = Math.max(0, Math.ceil(along) - 1);
    return { place: { index, direction: -1, passes: 0 }, progress: index + 1 - along };
  }
  const index = Math.min(length - 1, Math.floor(along));
  return { place: { index, direction: 1, passes: 0 }, progress: along - index };
}
