import { geometry, referenceWidth } from "./geometry.ts";
import { transport } from "./transport.ts";

/** World units from one place to another as the music goes, also on scores that run to the left or upwards. */
export const unitsBetween = (from: number, to: number): number =>
  geometry.scrollReversed ? from - to : to - from;

/** The place to which the music comes so many world units later. */
export const placeAfter = (from: number, units: number): number =>
  geometry.scrollReversed ? from - units : from + units;

/** The edge of the score at which its music begins. */
export const firstEdge = (): number => (geometry.scrollReversed ? referenceWidth() : 0);

/** Whether playing leads to lower places: the score runs in that direction, or is played backwards. */
export const isPlayedDownwards = (): boolean => geometry.scrollReversed !== transport.speedMultiplier < 0;
