import { geometry } from "../state/geometry.ts";
import { fittedShare } from "./heldUpright.ts";
import type { Box } from "./visualSample.ts";
import { isOnScore } from "./worldCoords.ts";

/**
 * The window on the score, in px of the screen, against which cues measure how an element looks. A performer who zooms
 * sees more or less of it, but what outside software hears of the score stays: so the window is zoomed as well.
 */
export function scoreWindowFor(element: Element): Box {
  const { scoreContainer, scoreZoomPan, playheadOffsetRatio, scrollMode } = geometry;
  const { left, top, width, height } = (scoreContainer ?? document.body).getBoundingClientRect();
  if (!isOnScore(element)) return { left, top, width, height };
  const zoom = geometry.scoreZoom * fittedShare();
  // The playhead keeps its place along the score; across it, the middle moves by the pan.
  const zoomed = (start: number, length: number, isAlong: boolean) => {
    const [share, shift] = isAlong ? [playheadOffsetRatio, 0] : [0.5, scoreZoomPan];
    return start + shift + share * length * (1 - zoom);
  };
  const isVertical = scrollMode === "vertical";
  return {
    left: zoomed(left, width, !isVertical),
    top: zoomed(top, height, isVertical),
    width: width * zoom,
    height: height * zoom,
  };
}
