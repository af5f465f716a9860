/** A stretch across the scroll axis, in px of the screen as the score stands there now. */
export type Stretch = readonly [start: number, end: number];

interface PartOnScreen {
  readonly part: Stretch;
  /** What all players go by, beside it. */
  readonly forAll: readonly Stretch[];
  readonly drawing: Stretch;
  readonly zoom: number;
  /** The zoom beyond which too little is in sight of what comes. */
  readonly largest: number;
  readonly window: number;
  /** What the bars leave free of it. */
  readonly room: Stretch;
}

/** Share of the room that is filled. */
const FITTED = 0.9;
/** Px below which nobody can read a staff with its stems. */
const LEGIBLE = 48;

const sizeOf = ([start, end]: Stretch) => end - start;
const middleOf = ([start, end]: Stretch) => (start + end) / 2;

/**
 * How a performer's part is shown as large as they can play from: together with what all go by, or alone where it
 * would be too small beside that and larger without.
 */
export function fitPart(screen: PartOnScreen): { zoom: number; pan: number } {
  const { part, drawing, room } = screen;
  // No smaller than without a part: a narrow window keeps what it shows.
  const zoomFor = (shown: Stretch) =>
    Math.max(1, Math.min((screen.zoom * sizeOf(room) * FITTED) / sizeOf(shown), screen.largest));
  const both = [part, ...screen.forAll].flat();
  const together: Stretch = [Math.min(...both), Math.max(...both)];
  const isLegible = (sizeOf(part) * zoomFor(together)) / screen.zoom >= LEGIBLE;
  const fits = (shown: Stretch) => (sizeOf(shown) * zoomFor(shown)) / screen.zoom <= sizeOf(room);
  const isNoSmaller = zoomFor(together) === zoomFor(part) && fits(together);
  const shown = isLegible || isNoSmaller ? together : part;
  const zoom = zoomFor(shown);
  const growth = zoom / screen.zoom;
  // The score leaves no part of the room empty.
  const most = Math.max(0, (sizeOf(drawing) * growth - sizeOf(room)) / 2);
  // Where not all of that is in sight, the part is.
  const half = Math.max((sizeOf(room) * FITTED) / growth, sizeOf(part)) / 2;
  const middle = fits(shown)
    ? middleOf(shown)
    : Math.max(part[1] - half, Math.min(part[0] + half, middleOf(shown)));
  const offCentre = (middleOf(drawing) - middle) * growth;
  return { zoom, pan: middleOf(room) - screen.window / 2 + Math.min(most, Math.max(-most, offCentre)) };
}
