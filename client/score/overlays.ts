import { clearWithDrawing } from "../control/drawingCleanup.ts";
import { watchFrame } from "../core/frame.ts";
import { screenMatrix } from "./svgCoords.ts";
import { drawingOf, isOnScore } from "./worldCoords.ts";

/**
 * HTML that lies over elements of a drawing, for performers to press. Over the score it is placed in percent of
 * the drawing, so that zoom carries it along; in a page it is part of the drawing.
 */
export interface Overlay {
  /** What it covers. */
  readonly element: Element;
  readonly area: HTMLElement;
}

interface PlacedOverlay extends Overlay {
  readonly drawing: SVGSVGElement;
  /** What is placed: the area itself, or what carries it in a page's drawing. */
  readonly carrier: HTMLElement | SVGForeignObjectElement;
  /** In units of the drawing; null while the element is not shown. */
  place: DOMRect | null;
}

/** Overlays looked at in one frame although nothing is known to have moved them. */
const CHECKED_PER_FRAME = 4;
/** Screen pixels that an element may tremble without its overlay following. */
const TREMOR_PX = 0.25;
const SIDES = ["x", "y", "width", "height"] as const;

/** In the order of their elements, which is also how they lie on each other. */
let overlays: PlacedOverlay[] = [];
/** The new ones, and those that had moved when last seen: what is dragged, pinned or animated moves on. */
let moving = new Set<PlacedOverlay>();
let nextToCheck = 0;
const joinDrawing = clearWithDrawing(() => removeWhere(() => true));

/** Lays an area over an element. It shows with the next frame, where one layout serves all new ones. */
export function layOver(element: Element, area: HTMLElement): void {
  const drawing = drawingOf(element);
  if (!drawing) return;
  joinDrawing();
  area.hidden = true;
  const isPage = !isOnScore(element);
  const overlay: PlacedOverlay = {
    element,
    area,
    drawing,
    carrier: isPage ? carry(area) : area,
    place: null,
  };
  const index = indexFor(element);
  const above = overlays.slice(index).find((other) => other.drawing === drawing);
  const holder = isPage ? drawing : drawing.parentElement;
  holder?.insertBefore(overlay.carrier, above?.carrier ?? null);
  overlays.splice(index, 0, overlay);
  moving.add(overlay);
}

export function removeOverlaysOf(element: Element): void {
  removeWhere((overlay) => overlay.element === element);
}

/** The overlays of an element and of everything inside it. */
export function overlaysWithin(element: Element): readonly Overlay[] {
  return overlays.filter((overlay) => element.contains(overlay.element));
}

watchFrame("labels", () => {
  // A page that is turned takes its drawing along.
  if (overlays.some(isGone)) removeWhere(isGone);
  const batch = moving;
  moving = new Set();
  for (let count = Math.min(CHECKED_PER_FRAME, overlays.length); count > 0; count--) {
    nextToCheck = (nextToCheck + 1) % overlays.length;
    batch.add(overlays[nextToCheck]!);
  }
  placeAll([...batch]);
});

function isGone({ element }: PlacedOverlay): boolean {
  return !element.isConnected;
}

function placeAll(batch: readonly PlacedOverlay[]): void {
  // All boxes are read before anything is written.
  const moved = batch.flatMap((overlay) => {
    const place = placeOf(overlay);
    return hasMoved(overlay, place) ? [{ overlay, place }] : [];
  });
  for (const { overlay, place } of moved) {
    overlay.place = place;
    overlay.area.hidden = !place;
    if (place) put(overlay, place);
    moving.add(overlay);
  }
}

/** Null for an element that is not shown. */
function placeOf({ element, drawing }: PlacedOverlay): DOMRect | null {
  const box = element.getBoundingClientRect();
  const toDrawing = screenMatrix(drawing)?.inverse();
  if (!toDrawing || (box.width === 0 && box.height === 0)) return null;
  const start = new DOMPoint(box.left, box.top).matrixTransform(toDrawing);
  const end = new DOMPoint(box.right, box.bottom).matrixTransform(toDrawing);
  return new DOMRect(start.x, start.y, end.x - start.x, end.y - start.y);
}

function hasMoved({ place: before, drawing }: PlacedOverlay, now: DOMRect | null): boolean {
  if (!before || !now) return before !== now;
  const tremor = TREMOR_PX / (drawing.getScreenCTM()?.a ?? 1);
  return SIDES.some((side) => Math.abs(now[side] - before[side]) > tremor);
}

function put({ area, carrier, drawing }: PlacedOverlay, place: DOMRect): void {
  // What is written in the area keeps its proportions.
  area.style.setProperty("--width", String(place.width));
  area.style.setProperty("--height", String(place.height));
  if (carrier instanceof SVGElement) {
    for (const side of SIDES) carrier.setAttribute(side, String(place[side]));
    return;
  }
  const { x, y, width, height } = drawing.viewBox.baseVal;
  carrier.style.left = `${((place.x - x) / width) * 100}%`;
  carrier.style.top = `${((place.y - y) / height) * 100}%`;
  carrier.style.width = `${(place.width / width) * 100}%`;
  carrier.style.height = `${(place.height / height) * 100}%`;
}

function carry(area: HTMLElement): SVGForeignObjectElement {
  const carrier = document.createElementNS("http://www.w3.org/2000/svg", "foreignObject");
  carrier.append(area);
  return carrier;
}

/** By halves: comparing two elements of a large drawing takes a while. */
function indexFor(element: Element): number {
  let [low, high] = [0, overlays.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const order = element.compareDocumentPosition(overlays[middle]!.element);
    if (order & Node.DOCUMENT_POSITION_PRECEDING) low = middle + 1;
    else high = middle;
  }
  return low;
}

function removeWhere(test: (overlay: PlacedOverlay) => boolean): void {
  for (const overlay of overlays.filter(test)) {
    overlay.carrier.remove();
    moving.delete(overlay);
  }
  overlays = overlays.filter((overlay) => !test(overlay));
}
