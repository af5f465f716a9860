import { geometry } from "../state/geometry.ts";

/**
 * A phone held upright is narrow: of a score as high as its window, it would show hardly two seconds of what comes.
 * There a score that runs across it is drawn lower, and the playhead stands closer to where the music leaves.
 */
const upright = matchMedia("(pointer: coarse) and (orientation: portrait)");

/** Height of such a score, as a share of the window's width. */
const HIGHEST = 1.2;
/** Place of the playhead, as a share of the window. */
const MIDDLE = 0.5;
const CLOSE = 0.2;

const isNarrow = () => upright.matches && geometry.scrollMode === "horizontal";

/** The height at which a score that runs across the window fits it. */
export const fittedHeight = (): string => (isNarrow() ? `min(100vh, ${HIGHEST * 100}vw)` : "100vh");

/** How much of the window's height that is. */
export const fittedShare = (): number => (isNarrow() ? Math.min(1, (HIGHEST * innerWidth) / innerHeight) : 1);

/** Where the playhead stands if nobody says otherwise. */
export function usualPlayheadPlace(): number {
  if (!isNarrow()) return MIDDLE;
  return geometry.scrollReversed ? 1 - CLOSE : CLOSE;
}

export function onTurned(listener: () => void): void {
  upright.addEventListener("change", listener);
}
