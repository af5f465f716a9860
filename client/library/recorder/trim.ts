import { within01 } from "../../../common/within01.ts";

/** What is kept of a take: its beginning and end, as shares of the whole. */
export interface Trim {
  readonly from: number;
  readonly to: number;
}

export const WHOLE: Trim = { from: 0, to: 1 };

const SMALLEST = 0.005;
/** A handle that has only been touched cuts nothing. */
const LEAST_CUT = 0.001;

export function moveEdge(trim: Trim, edge: keyof Trim, to: number): Trim {
  const place = within01(to);
  return edge === "from"
    ? { ...trim, from: Math.max(0, Math.min(place, trim.to - SMALLEST)) }
    : { ...trim, to: Math.min(1, Math.max(place, trim.from + SMALLEST)) };
}

export function isTrimmed({ from, to }: Trim): boolean {
  return from > LEAST_CUT || to < 1 - LEAST_CUT;
}

/** The first frame that is kept, and the first that is not. */
export function framesOf({ from, to }: Trim, frames: number): readonly [start: number, end: number] {
  return [Math.floor(from * frames), Math.ceil(to * frames)];
}

/** Where in the kept part a place of the whole lies, as a share. */
export function shareWithin({ from, to }: Trim, place: number): number {
  return (Math.max(from, Math.min(to, place)) - from) / (to - from);
}
