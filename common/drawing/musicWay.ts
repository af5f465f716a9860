import { isRecord } from "../isRecord.ts";
import type { Point } from "./commonWay.ts";
import type { Move } from "./movedAlike.ts";

/**
 * How far all music of a score has gone since there is one, in each of the ways in which places on it are written. Pages hear
 * it with a list, and say it with what they write: that may come late, as from a device without a network.
 */
export interface MusicWay extends Move {
  /** World units along the score: a marker has no other place. */
  readonly along: Point;
}

const STAY: Point = { x: 0, y: 0 };
export const NO_WAY: MusicWay = { drawn: STAY, world: STAY, along: STAY };

/** Of one save. `isDown` says that the score scrolls down the page. */
export const wayOfMove = ({ drawn, world }: Move, isDown: boolean): MusicWay => ({
  drawn,
  world,
  along: { x: isDown ? world.y : world.x, y: 0 },
});

export const addWays = (one: MusicWay, other: MusicWay): MusicWay => join(one, other, 1);
export const wayBetween = (before: MusicWay, now: MusicWay): MusicWay => join(now, before, -1);

function join(one: MusicWay, other: MusicWay, times: 1 | -1): MusicWay {
  const sum = (name: keyof MusicWay): Point => ({
    x: one[name].x + times * other[name].x,
    y: one[name].y + times * other[name].y,
  });
  return { drawn: sum("drawn"), world: sum("world"), along: sum("along") };
}

/** For what comes from a file or from somebody else. */
export function isMusicWay(value: unknown): value is MusicWay {
  const isPoint = (point: unknown) =>
    isRecord(point) && Number.isFinite(point["x"]) && Number.isFinite(point["y"]);
  return isRecord(value) && Object.keys(NO_WAY).every((name) => isPoint(value[name]));
}
