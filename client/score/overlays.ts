import { watchLayout } from "../core/frame.ts";
import type { Scope } from "../core/scope.ts";
import { scopeOf } from "../state/cueScope.ts";
import { isInMotion } from "./motion.ts";
import { screenMatrix } from "./svgCoords.ts";
import { drawingOf, isOnScore } from "./worldCoords.ts";

/**
 * HTML that lies over elements of a drawing: buttons, labels, boxes, handles. Over the score it is placed in percent
 * of the drawing, so that zoom carries it along; in a page it is part of the drawing.
 */
export interface OverlayOptions {
  /** It is as large on the screen as its own style says, whatever the zoom. Others are as large as their element. */
  readonly keepsSize?: true;
  /** One that keeps its size is told that of its element all the same, in `--width` and `--height`. */
  readonly knowsSize?: true;
  /**
   * Where its upper left corner stands, in px of the window, given the element's box there. Left out, in the box's
   * own corner. Called while everybody looks, so it writes nothing.
   */
  readonly anchor?: (box: DOMRect) => DOMPoint;
}

interface PlacedOverlay {
  /** What it lies over. */
  readonly element: Element;
  readonly area: HTMLElement;
  readonly options: OverlayOptions;
  readonly drawing: SVGSVGElement;
  /** What is placed: the area itself, or what carries it in a page's drawing. */
  readonly carrier: HTMLElement | SVGForeignObjectElement;
  /** In units of the drawing; null while the element is not shown. */
  place: DOMRect | null;
  /** How large the drawing was on the screen when the area was put there. */
  unit: number;
}

/** How a drawing lies on the screen at this moment. */
interface Ruler {
  readonly toDrawing: DOMMatrix;
  /** Screen pixels for one of its units. */
  readonly unit: number;
}

/** Overlays looked at in one frame although nothing is known to have moved them. */
const CHECKED_PER_FRAME = 4;
/** Screen pixels that an element may tremble without its overlay following. */
const TREMOR_PX = 0.25;
const SIDES = ["x", "y", "width", "height"] as const;

/** In the order of their elements, which is also how they lie on each other. */
let overlays: PlacedOverlay[] = [];
/** Overlays that are looked at in each frame: new ones, those that had moved when last seen, and what animations carry. */
let moving = new Set<PlacedOverlay>();
let nextToCheck = 0;

/**
 * Lays an area over an element. It shows with the next frame, where one layout serves all new ones, and goes with
 * the element's cues, or earlier by the answer.
 */
export function layOver(element: Element, area: HTMLElement, options: OverlayOptions = {}): () => void {
  const drawing = drawingOf(element);
  if (!drawing) return () => {};
  area.hidden = true;
  const isPage = !isOnScore(element);
  const carrier = isPage ? carry(area) : area;
  const overlay: PlacedOverlay = { element, area, options, drawing, carrier, place: null, unit: 0 };
  const index = indexFor(element);
  const above = overlays.slice(index).find((other) => other.drawing === drawing);
  const holder = isPage ? drawing : drawing.parentElement;
  holder?.insertBefore(carrier, above?.carrier ?? null);
  overlays.splice(index, 0, overlay);
  moving.add(overlay);

  // Some come and go many times while their element stays.
  const scope = scopeOf(element).child();
  scope.add(() => {
    carrier.remove();
    moving.delete(overlay);
    overlays = overlays.filter((other) => other !== overlay);
  });
  return scope.dispose;
}

/** Lets be seen what has been put in the element's place, beneath its button, until the scope ends. */
export function seeThroughTo(element: Element, scope: Scope): void {
  for (const { area } of overlays.filter((overlay) => overlay.element === element)) {
    area.classList.add("is-seen-through");
    scope.add(() => area.classList.remove("is-seen-through"));
  }
}

/** To be called when an element begins to move, with all that is in it. Without this, it is found out a little later. */
export function followOverlays(element: Element): void {
  for (const overlay of overlays) if (element.contains(overlay.element)) moving.add(overlay);
}

watchLayout(() => {
  const batch = moving;
  moving = new Set();
  for (let count = Math.min(CHECKED_PER_FRAME, overlays.length); count > 0; count--) {
    nextToCheck = (nextToCheck + 1) % overlays.length;
    batch.add(overlays[nextToCheck]!);
  }
  const rulers = new Map<SVGSVGElement, Ruler | null>();
  const moved = [...batch].flatMap((overlay) => {
    const { element, drawing } = overlay;
    // It may rest for a moment between two steps.
    if (isInMotion(element)) moving.add(overlay);
    if (!rulers.has(drawing)) rulers.set(drawing, readRuler(drawing));
    const ruler = rulers.get(drawing) ?? null;
    const place = ruler && placeOf(overlay, ruler);
    return hasMoved(overlay, place, ruler) ? [{ overlay, place, unit: ruler?.unit ?? 1 }] : [];
  });
  if (moved.length === 0) return undefined;
  return () => {
    for (const { overlay, place, unit } of moved) {
      Object.assign(overlay, { place, unit });
      overlay.area.hidden = !place;
      if (place) put(overlay, place);
      moving.add(overlay);
    }
  };
});

function readRuler(drawing: SVGSVGElement): Ruler | null {
  const matrix = screenMatrix(drawing);
  return matrix && { toDrawing: matrix.inverse(), unit: matrix.a };
}

/** Null for an element that is not shown. */
function placeOf({ element, options: { anchor } }: PlacedOverlay, { toDrawing }: Ruler): DOMRect | null {
  const box = element.getBoundingClientRect();
  // Safari has a place on the screen for what stands in a hidden group.
  if ((box.width === 0 && box.height === 0) || !element.checkVisibility()) return null;
  const corner = anchor?.(box) ?? new DOMPoint(box.left, box.top);
  const start = corner.matrixTransform(toDrawing);
  const end = new DOMPoint(corner.x + box.width, corner.y + box.height).matrixTransform(toDrawing);
  return new DOMRect(start.x, start.y, end.x - start.x, end.y - start.y);
}

function hasMoved(overlay: PlacedOverlay, now: DOMRect | null, ruler: Ruler | null): boolean {
  const { place: before, carrier, options, unit } = overlay;
  if (!before || !now || !ruler) return before !== now;
  // In a page, what keeps its size must be told how large the page is.
  if (options.keepsSize && carrier instanceof SVGElement && unit !== ruler.unit) return true;
  const tremor = TREMOR_PX / ruler.unit;
  return SIDES.some((side) => Math.abs(now[side] - before[side]) > tremor);
}

function put({ area, carrier, drawing, options, unit }: PlacedOverlay, place: DOMRect): void {
  // What is written in the area keeps its proportions. All that is in it is styled anew by this.
  if (!options.keepsSize || options.knowsSize) {
    area.style.setProperty("--width", String(place.width));
    area.style.setProperty("--height", String(place.height));
  }
  if (carrier instanceof SVGElement) {
    for (const side of SIDES) carrier.setAttribute(side, String(place[side]));
    if (options.keepsSize) {
      carrier.style.overflow = "visible";
      Object.assign(area.style, { scale: String(1 / unit), transformOrigin: "0 0", minWidth: "max-content" });
      area.style.setProperty("--drawing-unit", `${unit}px`);
    }
    return;
  }
  const { x, y, width, height } = drawing.viewBox.baseVal;
  carrier.style.position = "absolute";
  carrier.style.left = `${((place.x - x) / width) * 100}%`;
  carrier.style.top = `${((place.y - y) / height) * 100}%`;
  if (options.keepsSize) return;
  carrier.style.width = `${(place.width / width) * 100}%`;
  carrier.style.height = `${(place.height / height) * 100}%`;
}

function carry(area: HTMLElement): SVGForeignObjectElement {
  const carrier = document.createElementNS("http://www.w3.org/2000/svg", "foreignObject");
  carrier.append(area);
  return carrier;
}

/** Where the element comes in the order of overlays, found by halves: comparing two of a large drawing takes a while. */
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
