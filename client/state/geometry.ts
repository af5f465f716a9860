import { makeListeners } from "../core/listeners.ts";
import { publishFields } from "../core/pageGlobals.ts";

/** The mounted score's shape, and how large this screen shows it. */
export interface GeometryState {
  /** World units along the scroll axis (the height of a vertical score); 0 until a score is mounted. */
  scoreWidth: number;
  /** Preferred to `scoreWidth` for where the playhead stands: set while another drawing waits, or by a script. */
  remoteScoreWidth: number | null;
  scrollMode: "horizontal" | "vertical";
  /** The score runs right to left or bottom to top. */
  scrollReversed: boolean;
  scoreContainer: HTMLElement | null;
  /** The root drawing mounted last is a page. */
  isPageOverlay: boolean;
  /** Place of the playhead line, as a share of the window along the scroll axis. */
  playheadOffsetRatio: number;
  /** Pixels for one world unit; null before the first placement. */
  localScale: number | null;
  /** This screen's zoom; 1 fits the score. */
  scoreZoom: number;
  /** Pan across the scroll axis in px; 0 is centred. */
  scoreZoomPan: number;
}

export const geometry: GeometryState = {
  scoreWidth: 0,
  remoteScoreWidth: null,
  scrollMode: "horizontal",
  scrollReversed: false,
  scoreContainer: null,
  isPageOverlay: false,
  playheadOffsetRatio: 0.5,
  localScale: null,
  scoreZoom: 1,
  scoreZoomPan: 0,
};

/** The mounted score's length in its own drawing, by which the room finds out how long the piece is. */
let drawnWidth = 0;
/** That of a saved drawing that waits until the one on the screen can make way; null without one. */
let awaitedWidth: number | null = null;
export const getDrawnWidth = () => awaitedWidth ?? drawnWidth;

export function measureScore(width: number): void {
  drawnWidth = width;
  awaitedWidth = null;
  geometry.scoreWidth = width;
  geometry.remoteScoreWidth = null;
}

const awaiting = makeListeners("[score] The length of a new drawing was not told:");
export const onAwaited = awaiting.add;

/**
 * A drawing of another length is about to be shown here. The playhead goes by that from now on, as on all other screens,
 * while the present drawing keeps its units: the same music is at the same place in both. Without a width, the one on the
 * screen is as its file is again.
 */
export function awaitScore(width = drawnWidth): void {
  if (width === getDrawnWidth()) return;
  awaitedWidth = width;
  awaiting.tell();
}

/** The score on this page; null without one. */
export function scoreDrawing(): SVGSVGElement | null {
  return geometry.scoreContainer?.querySelector("svg") ?? null;
}

/** The length that positions are measured against, in world units. */
export function referenceWidth(): number {
  return geometry.remoteScoreWidth || geometry.scoreWidth;
}

const rescaling = makeListeners<[factor: number]>("[score] A place was not measured anew:");

/** Called when all positions on the mounted score have become `factor` times as large. */
export const onRescaled = rescaling.add;

/**
 * Measures the score on screen as the room does. Parts of one piece can be drawn to different lengths; the room
 * counts in the units that most of them have.
 */
export function rescaleScore(scoreWidth: number): void {
  if (awaitedWidth !== null) {
    geometry.remoteScoreWidth = scoreWidth;
    return;
  }
  const factor = geometry.scoreWidth > 0 ? scoreWidth / geometry.scoreWidth : 1;
  geometry.scoreWidth = scoreWidth;
  if (factor !== 1) rescaling.tell(factor);
}

publishFields(geometry, ...(Object.keys(geometry) as (keyof GeometryState)[]));
