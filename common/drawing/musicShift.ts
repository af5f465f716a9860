import { isRecord } from "../isRecord.ts";
import type { Point } from "./commonShift.ts";
import type { Move } from "./movedAlike.ts";

/**
 * How far all music of a score has gone since there is one, in each of the units in which places on it are written. Pages hear
 * it with a list, and say it with what they write: that may come late, as from a device without a network.
 */
export interface MusicShift extends Move {
  /** World units along the score: a marker has no other place. */
  readonly along: Point;
  /** The save of the score in which it is there, in ms since the epoch. */
  readonly saved?: number | undefined;
}

const STAY: Point = { x: 0, y: 0 };
export const NO_SHIFT: MusicShift = { drawn: STAY, world: STAY, along: STAY };

/** How far the music has gone in one save. `isDown` says that the score scrolls down the page. */
export const shiftOfMove = ({ drawn, world }: Move, isDown: boolean): MusicShift => ({
  drawn,
  world,
  along: { x: isDown ? world.y : world.x, y: 0 },
});

export const addShifts = (one: MusicShift, other: MusicShift): MusicShift => join(one, other, 1);

/** Null where the music has stayed. A device that missed a save may measure otherwise: in one save, it is in one place. */
export function shiftBetween(before: MusicShift, now: MusicShift): MusicShift | null {
  if (isSameSave(before.saved, now.saved)) return null;
  const shift = join(now, before, -1);
  return hasGone(shift) ? shift : null;
}

/** Some drives keep the time of a file to the second: the copy on another machine is still the same save. */
function isSameSave(one = 0, other = -1): boolean {
  const isInSeconds = one % 1000 === 0 || other % 1000 === 0;
  return one === other || (isInSeconds && Math.floor(one / 1000) === Math.floor(other / 1000));
}

/** A shift below this is none: the same way in other steps is rounded otherwise. */
const ROUNDING = 1e-6;

export const hasGone = ({ drawn, world, along }: MusicShift): boolean =>
  [drawn, world, along].some(({ x, y }) => Math.abs(x) + Math.abs(y) > ROUNDING);

function join(one: MusicShift, other: MusicShift, times: 1 | -1): MusicShift {
  const sum = (name: "drawn" | "world" | "along"): Point => ({
    x: one[name].x + times * other[name].x,
    y: one[name].y + times * other[name].y,
  });
  return { drawn: sum("drawn"), world: sum("world"), along: sum("along") };
}

/** Checks what comes from a file or from somebody else. */
export function isMusicShift(value: unknown): value is MusicShift {
  const isPoint = (point: unknown) =>
    isRecord(point) && Number.isFinite(point["x"]) && Number.isFinite(point["y"]);
  return isRecord(value) && Object.keys(NO_SHIFT).every((name) => isPoint(value[name]));
}
