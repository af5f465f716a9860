/**
 * The strip shows the score across its whole breadth, and along it as much as there is room, with the playhead in the
 * middle. It is drawn for three lengths of the strip at a time and then only shifted, since drawing takes long.
 */
export const SPAN = 3;

/** Shorter movements, in px, are not worth a step. */
const LEAST_STEP = 0.5;

export interface Strip {
  readonly vertical: boolean;
  /** Px, along the scroll axis and across. */
  readonly length: number;
  readonly breadth: number;
  /** Px for one world unit. */
  readonly scale: number;
}

/** What is drawn, and where the playhead was in it. */
export interface DrawnStrip extends Strip {
  readonly centre: number;
}

/** A part of the score, in world units. */
export interface Seen {
  readonly start: number;
  readonly size: number;
  readonly acrossStart: number;
  readonly acrossSize: number;
}

export function needsDrawing(drawn: DrawnStrip | null, strip: Strip, playheadX: number): boolean {
  if (!drawn) return true;
  const isOther = (["vertical", "length", "breadth", "scale"] as const).some(
    (name) => drawn[name] !== strip[name],
  );
  return isOther || Math.abs(playheadX - drawn.centre) * strip.scale > strip.length;
}

/** How far the drawn strip is to be shifted, in px; `last` is where it stands, null when it was just drawn. */
export function shiftFor(drawn: DrawnStrip, playheadX: number, last: number | null): number {
  const shift = (drawn.centre - playheadX) * drawn.scale;
  return last === null || Math.abs(shift - last) >= LEAST_STEP ? shift : last;
}

/** Where a part of the score lies in the strip, in px. */
export function placeInStrip(
  { length, scale }: Strip,
  playheadX: number,
  { start, size, acrossStart, acrossSize }: Seen,
) {
  return {
    along: length / 2 + (start - playheadX) * scale,
    length: Math.max(0, size * scale),
    across: acrossStart * scale,
    breadth: Math.max(0, acrossSize * scale),
  };
}
