import { watchFrame } from "../../core/frame.ts";
import { makeListeners } from "../../core/listeners.ts";
import { publish, publishState } from "../../core/pageGlobals.ts";
import { setScorePlacer } from "../../score/placeScore.ts";
import { geometry } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { alongAxisOffset, crossAxisOffset } from "./placementRules.ts";

interface RenderedSize {
  readonly width: number;
  readonly height: number;
}

/** Where the drawing stands in its window, in px. */
export interface PlacedScore {
  readonly left: number;
  readonly top: number;
  /** `left`, or `top` of a vertical score. */
  readonly along: number;
  readonly width: number;
  readonly windowWidth: number;
  readonly windowHeight: number;
}

let placed: PlacedScore | null = null;
/** World units by which this screen looks ahead of the playhead, or back; 0 while no hand asks for it. */
let aside = 0;
let placedX = Number.NaN;
let observed: SVGSVGElement | null = null;
let rendered: RenderedSize | null = null;
let container: RenderedSize | null = null;
const sizeObserver = new ResizeObserver(forgetScoreSize);
const placements = makeListeners("[placement] Something did not stay in its place:");

/** Runs each time the score has been placed, in the same step, for what is held against its movement. */
export const onPlaced = placements.add;

/** How the score was placed last; null before the first time. */
export function placedScore(): PlacedScore | null {
  return placed;
}

/** Where the score was put last, in px along the scroll axis. */
export function placedAlong(): number {
  return placed?.along ?? 0;
}

/** Has the score measured again before its next placement: the drawing, or what surrounds it, has another size. */
export function forgetScoreSize(): void {
  rendered = null;
  container = null;
}

export const lookingAside = (): number => aside;

/** Shows the score beside the playhead, on this screen alone. */
export function lookAside(by: number): void {
  const { playheadX } = transport;
  aside = Math.min(Math.max(playheadX + by, 0), geometry.scoreWidth) - playheadX;
  scrollToPlayheadVisual();
}

/**
 * Puts the world position of the playhead under the playhead line, whatever this screen's size. The stage is moved by one
 * translation; nothing is ever scrolled.
 */
export function scrollToPlayheadVisual(): void {
  const stage = document.getElementById("scrollStage");
  const svg = stage?.querySelector("svg");
  if (!stage || !svg || !geometry.scoreContainer || !geometry.scoreWidth) return;
  observeScoreSize(svg);
  rendered ??= svg.getBoundingClientRect();
  container ??= { width: geometry.scoreContainer.clientWidth, height: geometry.scoreContainer.clientHeight };

  const vertical = geometry.scrollMode === "vertical";
  const [length, breadth] = vertical ? [rendered.height, rendered.width] : [rendered.width, rendered.height];
  const [viewport, across] = vertical
    ? [container.height, container.width]
    : [container.width, container.height];
  if (length <= 0) {
    rendered = null;
    return;
  }
  geometry.localScale = length / geometry.scoreWidth;
  const score = {
    scale: geometry.localScale,
    rendered: length,
    viewport,
    offset: geometry.playheadOffsetRatio,
    reversed: geometry.scrollReversed,
  };
  const { playheadX } = transport;
  const exact = alongAxisOffset({ ...score, playheadX: playheadX + aside });
  // Between two pixels, lines are faint. Only a slow movement needs the places in between.
  const along = transport.isPlaying ? exact : onPixel(exact);
  const cross = crossAxisOffset(breadth, across, geometry.scoreZoomPan);
  geometry.scoreZoomPan = cross.pan;
  const [x, y] = vertical ? [onPixel(cross.across), along] : [along, onPixel(cross.across)];
  stage.style.transform = `translate3d(${x}px, ${y}px, 0)`;
  const { width: windowWidth, height: windowHeight } = container;
  placed = { left: x, top: y, along, width: rendered.width, windowWidth, windowHeight };
  placedX = transport.playheadX;
  placePlayheadLine(vertical, aside === 0 ? 0 : exact - alongAxisOffset({ ...score, playheadX }));
  placements.tell();
}

const onPixel = (px: number) => Math.round(px * devicePixelRatio) / devicePixelRatio;

let lineAt = "";

/** `shift` is how far, in px, the line goes with a score that shows another place than its own. */
function placePlayheadLine(vertical: boolean, shift: number): void {
  const at = `${vertical} ${geometry.playheadOffsetRatio} ${shift}`;
  const line = document.getElementById("playhead");
  if (!line || (at === lineAt && line.style.translate)) return;
  lineAt = at;
  const place = `${geometry.playheadOffsetRatio * 100}%`;
  line.style.left = vertical ? "" : place;
  line.style.top = vertical ? place : "";
  // Their `transform` is left to cues that change the look of the page.
  const translate = `${vertical ? "0 " : ""}calc(${shift}px - 50%)`;
  line.style.translate = translate;
  const zone = document.getElementById("playzone");
  if (zone) zone.style.translate = translate;
}

function observeScoreSize(svg: SVGSVGElement): void {
  if (svg === observed) return;
  sizeObserver.disconnect();
  sizeObserver.observe(svg);
  if (geometry.scoreContainer) sizeObserver.observe(geometry.scoreContainer);
  observed = svg;
  forgetScoreSize();
}

addEventListener("resize", forgetScoreSize, { passive: true });
watchFrame("place", () => {
  // A score at rest has a place in a new window as well, and where a script has set the playhead.
  if (!rendered || transport.playheadX !== placedX) scrollToPlayheadVisual();
});
setScorePlacer({ place: scrollToPlayheadVisual, forgetSize: forgetScoreSize });
publish({ scrollToPlayheadVisual });

/** A script that changes the drawing says so by setting one of these. */
const needsMeasuring = {
  get: () => rendered === null,
  set: (isDirty: boolean) => {
    if (isDirty) forgetScoreSize();
  },
};
publishState({
  localRenderedWidth: { get: () => rendered?.width ?? null },
  localRenderedHeight: { get: () => rendered?.height ?? null },
  _svgWidthDirty: needsMeasuring,
  _svgHeightDirty: needsMeasuring,
});
