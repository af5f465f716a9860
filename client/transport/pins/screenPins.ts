import { within01 } from "../../../common/within01.ts";
import { watchLayout } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { drawingOf, isOnScore, svgLocalMatrix } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { type BarInsets, readBarInsets } from "../../ui/barInsets.ts";
import { placedScore } from "../jumps/placement.ts";
import { onSlide } from "../jumps/slide.ts";
import type { PinOptions } from "./pinOptions.ts";
import { showBeyondDrawing, unwrapPinned, wrapPinned } from "./pinWrapper.ts";
import {
  type AffineMatrix,
  type Box,
  composeMatrix,
  fitMatrix,
  invertMatrix,
  placeRect,
  readPinSize,
  SCREEN_ANCHORS,
  type ScreenPlace,
} from "./screenRules.ts";

/**
 * Holds an element at its place and size on the screen, whatever the score under it does. It stays in the drawing:
 * its group undoes what zoom, pan and playhead do to everything else.
 */
interface ScreenPin {
  readonly element: Element;
  readonly wrapper: SVGGElement;
  readonly place: ScreenPlace;
  /** False for an element on a page, which lies still over the score. */
  readonly isOnScore: boolean;
  /** The element as drawn, in the coordinates of the wrapper's parent; null until it can be measured. */
  natural: Box | null;
  /** Leads from the wrapper's parent to the score, whose width is 1; on a page, to the screen. */
  frame: AffineMatrix | null;
  /** Leads from the screen to the wrapper's parent, as it was at the last look. */
  fromScreen: AffineMatrix | null;
  written: string;
}

const DEFAULT_SCREEN_MARGIN = 24;

const screenPins = new Map<Element, ScreenPin>();
/** Not looked at since they were registered or reset. */
const unseen = new Set<ScreenPin>();
let nextToSee = 0;
let bars: BarInsets = { top: 0, bottom: 0 };

export const screenPinCount = (): number => screenPins.size;

export function registerScreenPin(element: Element, options: PinOptions): void {
  if (screenPins.has(element)) return;
  const wrapper = wrapPinned(element);
  wrapper.classList.add("pin-viewport");
  showBeyondDrawing(element);
  // It never leaves the screen, so its animations go on.
  wrapper.setAttribute("data-pin-held", "1");
  const opacity = Number.parseFloat(options.opacity ?? "");
  if (Number.isFinite(opacity)) wrapper.style.opacity = String(within01(opacity));
  const place = readPlace(options);
  const pin = {
    element,
    wrapper,
    place,
    isOnScore: isOnScore(element),
    natural: null,
    frame: null,
    fromScreen: null,
    written: "",
  };
  screenPins.set(element, pin);
  unseen.add(pin);
  console.log(`[cuePin] viewport pin anchor=${place.anchor} ${element.id || "(unnamed)"}`);
}

/** Puts each back to its place on the screen, without reading the layout. */
export function updateScreenPins(): void {
  for (const pin of screenPins.values()) place(pin);
}

/** Has them measured again. */
export function resetScreenPins(): void {
  for (const pin of screenPins.values()) {
    pin.natural = null;
    unseen.add(pin);
  }
}

export function forgetScreenPin(element: Element): void {
  const pin = screenPins.get(element);
  if (!pin) return;
  unwrapPinned(pin.wrapper);
  screenPins.delete(element);
  unseen.delete(pin);
}

function readPlace({ viewport, size, margin }: PinOptions): ScreenPlace {
  const name = viewport?.toLowerCase() || "center";
  const isKnown = SCREEN_ANCHORS.includes(name);
  if (!isKnown) {
    const known = SCREEN_ANCHORS.join(", ");
    console.warn(`[cuePin] viewport:${name} is not an anchor — using center. One of: ${known}`);
  }
  return {
    anchor: isKnown ? name : "center",
    size: readPinSize(size),
    margin: margin !== undefined && Number.isFinite(margin) ? margin : DEFAULT_SCREEN_MARGIN,
  };
}

/** Measures the new pins, and one of the others: what surrounds a pin may have moved, or been hidden until now. */
function lookAtSome(): (() => void) | undefined {
  const all = [...screenPins.values()];
  if (all.length === 0) return undefined;
  const { top, bottom } = bars;
  bars = readBarInsets();
  const isMoved = bars.top !== top || bars.bottom !== bottom;
  nextToSee = (nextToSee + 1) % all.length;
  const due = new Set([...unseen, ...all.slice(nextToSee, nextToSee + 1)]);
  unseen.clear();
  for (const pin of due) measure(pin);
  return () => (isMoved ? all : due).forEach(place);
}

function measure(pin: ScreenPin): void {
  const drawing = drawingOf(pin.element);
  const { parentNode } = pin.wrapper;
  if (!drawing || !(parentNode instanceof SVGGraphicsElement)) return;
  if (!pin.natural) {
    const box = boxOf(pin.wrapper);
    pin.natural = box.width > 0 && box.height > 0 ? box : null;
  }
  pin.frame = pin.isOnScore ? inScoreWidths(drawing, svgLocalMatrix(parentNode)) : screenMatrix(parentNode);
}

function inScoreWidths({ viewBox }: SVGSVGElement, matrix: AffineMatrix | null): AffineMatrix | null {
  const { x, y, width } = viewBox.baseVal;
  const unit = 1 / width;
  return matrix && composeMatrix({ a: unit, b: 0, c: 0, d: unit, e: -x * unit, f: -y * unit }, matrix);
}

function place(pin: ScreenPin): void {
  const score = placedScore();
  if (!pin.natural || !pin.frame || (pin.isOnScore && !score)) return;
  const [width, height] = score ? [score.windowWidth, score.windowHeight] : [innerWidth, innerHeight];
  // What covers the window lies under the bars; all else keeps clear of them.
  const { top, bottom } = pin.place.size === "cover" ? { top: 0, bottom: 0 } : bars;
  const free = { x: 0, y: top, width, height: height - top - bottom };
  const target = placeRect(pin.natural, free, pin.place);
  const toScreen =
    pin.isOnScore && score
      ? composeMatrix({ a: score.width, b: 0, c: 0, d: score.width, e: score.left, f: score.top }, pin.frame)
      : pin.frame;
  const fromScreen = invertMatrix(toScreen);
  if (!fromScreen) return;
  pin.fromScreen = fromScreen;
  const { a, b, c, d, e, f } = composeMatrix(fromScreen, fitMatrix(pin.natural, target));
  const text = `matrix(${a} ${b} ${c} ${d} ${e} ${f})`;
  if (!Number.isFinite(a + e) || text === pin.written) return;
  pin.wrapper.setAttribute("transform", text);
  pin.written = text;
}

watchLayout(lookAtSome);
onSlide((px, slideIn) => {
  const [x, y] = geometry.scrollMode === "vertical" ? [0, -px] : [-px, 0];
  for (const { wrapper, isOnScore, fromScreen } of screenPins.values()) {
    if (!isOnScore || !fromScreen) continue;
    const { a, b, c, d } = fromScreen;
    slideIn(wrapper, a * x + c * y, b * x + d * y);
  }
});
publish({ screenPinCount });
