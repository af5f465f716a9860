/** A score's speeds are multiples of the project's own rate; negative ones play backwards. Positions are world units. */
export interface SpeedMarker {
  readonly position: number;
  readonly multiplier: number;
  /** The cue's text. */
  readonly rawId: string;
  readonly uid: string | null;
  readonly element?: Element;
  /** How many crossings it answers before the playhead passes through; null for all. */
  readonly loop: number | null;
  applied: number;
}

/** A change that takes a while. It begins at its place, and behind that the score goes on at the speed it has led to. */
export type SpeedRampPlace = Pick<SpeedMarker, "position" | "multiplier" | "rawId">;

export interface SpeedMap {
  /** Sorted by position, as the ramps are. */
  readonly markers: readonly SpeedMarker[];
  readonly ramps: readonly SpeedRampPlace[];
}

export function isSpent({ loop, applied }: SpeedMarker): boolean {
  return loop !== null && applied >= loop;
}

/** World units: a playhead that was sent to a mark at the beginning of a ramp stands on both. */
const BEGINNING = 0.01;

/**
 * The value in force at a place that the playhead has not reached by playing; 1 before the first. Where playback turns
 * round, it never comes further: a turn says nothing of the places beyond it.
 */
export function speedInForce({ markers, ramps }: SpeedMap, x: number, reversed: boolean): number {
  const direction = reversed ? -1 : 1;
  let nearest: SpeedRampPlace | undefined;
  const consider = (place: SpeedRampPlace, isOverAt = 0) => {
    if (place.multiplier < 0) return;
    const isBehind = (x - place.position) * direction >= isOverAt;
    if (isBehind && (!nearest || (place.position - nearest.position) * direction >= 0)) nearest = place;
  };
  for (const marker of markers) if (!isSpent(marker)) consider(marker);
  for (const ramp of ramps) consider(ramp, BEGINNING);
  return nearest?.multiplier ?? 1;
}

/** Follows the playhead and names the marker that it has just met. */
export function makeMarkerWatch() {
  let lastX: number | null = null;
  /** The marker that turned the playhead round, which then stands a little beyond it and passes it again. */
  let turn: { readonly marker: SpeedMarker; readonly direction: number } | null = null;

  return {
    /** What comes next is a jump, and passes none of the markers in between. */
    forget(): void {
      lastX = null;
      turn = null;
    },
    look(markers: readonly SpeedMarker[], x: number, reversed: boolean): SpeedMarker | null {
      const from = lastX;
      lastX = x;
      const marker = from === null ? null : lastMet(markers, from, x);
      if (from === null || !marker) return null;
      const direction = Math.sign(x - from);
      const isWayBack = turn?.marker === marker && turn.direction !== direction;
      const playsOn = Math.sign(marker.multiplier) === (reversed ? -direction : direction);
      turn = isWayBack || playsOn ? null : { marker, direction };
      return isWayBack ? null : marker;
    },
  };
}

/** The last marker met on the way between two places. A marker at `to` is met, one at `from` has been. */
function lastMet(markers: readonly SpeedMarker[], from: number, to: number): SpeedMarker | null {
  let met: SpeedMarker | null = null;
  if (to > from) {
    for (const marker of markers) {
      if (marker.position > to) break;
      if (marker.position > from) met = marker;
    }
    return met;
  }
  for (let index = markers.length - 1; index >= 0; index--) {
    const marker = markers[index]!;
    if (marker.position < to) break;
    if (marker.position < from) met = marker;
  }
  return met;
}
