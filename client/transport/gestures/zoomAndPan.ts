import { clampZoom, getPan, getZoom, nudgePan, setZoom } from "../../score/scoreZoom.ts";
import { geometry, scoreDrawing } from "../../state/geometry.ts";
import type { Fingers } from "./scoreGesture.ts";
import { type AcrossAxis, panTo, shareAt } from "./zoomAbout.ts";

/**
 * How this performer alone looks at the score. Along the scroll axis it stays where the playhead is, on every
 * screen; across it, what lies under the fingers or the cursor stays there.
 */

/** Fingers whose distance changes by less than this share only move the score. */
const DEAD_ZONE = 0.02;
/** A wheel that has not turned for this long, in ms, has come to rest. */
const REST_MS = 300;

interface Pinch {
  readonly zoom: number;
  readonly distance: number;
  /** Size of the drawing across the scroll axis, in px. */
  readonly drawing: number;
  readonly share: number;
}

let pinch: Pinch | null = null;
let panAtStart = 0;
let storing: ReturnType<typeof setTimeout> | undefined;

export function startPinch(fingers: Fingers): void {
  const axis = measureAcross();
  const { distance, middle } = spread(fingers);
  pinch = { zoom: getZoom(), distance, drawing: axis.drawing, share: shareAt(axis, middle - axis.offset) };
}

export function movePinch(fingers: Fingers): void {
  if (!pinch) return;
  const { distance, middle } = spread(fingers);
  const ratio = distance / pinch.distance;
  const zoom = clampZoom(Math.abs(ratio - 1) < DEAD_ZONE ? pinch.zoom : pinch.zoom * ratio);
  const { offset, window } = measureWindow();
  const drawing = (pinch.drawing * zoom) / pinch.zoom;
  setZoom(zoom, { pan: panTo(pinch.share, middle - offset, drawing, window), persist: false, quiet: true });
}

export function endPinch(): void {
  pinch = null;
  storeView();
}

/** Zooms about a place across the scroll axis, in px of the window. */
export function zoomAt(factor: number, place: number): void {
  const before = getZoom();
  const zoom = clampZoom(before * factor);
  const axis = measureAcross();
  if (zoom === before || axis.drawing === 0) return;
  const at = place - axis.offset;
  const drawing = (axis.drawing * zoom) / before;
  setZoom(zoom, { pan: panTo(shareAt(axis, at), at, drawing, axis.window), persist: false, quiet: true });
  clearTimeout(storing);
  storing = setTimeout(storeView, REST_MS);
}

export function startPan(): void {
  panAtStart = getPan();
}

/** Moves the score across by this much since the pan began, in px. */
export function movePan(travel: number): void {
  nudgePan(panAtStart + travel - getPan());
}

function storeView(): void {
  setZoom(getZoom(), { quiet: true });
}

function spread([a, b]: Fingers) {
  const distance = Math.hypot(a.along - b.along, a.across - b.across) || 1;
  return { distance, middle: (a.across + b.across) / 2 };
}

/** `offset` is where the score's window begins in the page's, in px. */
function measureWindow() {
  const box = geometry.scoreContainer?.getBoundingClientRect() ?? new DOMRect();
  return geometry.scrollMode === "vertical"
    ? { offset: box.left, window: box.width }
    : { offset: box.top, window: box.height };
}

function measureAcross(): AcrossAxis & { readonly offset: number } {
  const frame = measureWindow();
  const box = scoreDrawing()?.getBoundingClientRect() ?? new DOMRect();
  return geometry.scrollMode === "vertical"
    ? { ...frame, drawing: box.width, edge: box.left - frame.offset }
    : { ...frame, drawing: box.height, edge: box.top - frame.offset };
}
