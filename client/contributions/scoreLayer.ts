import { unitsPerDrawingUnit } from "../score/worldCoords.ts";
import { onRescaled, scoreDrawing } from "../state/geometry.ts";
import { onProject } from "../state/projectLife.ts";
import { element } from "../ui/element.ts";
import { handyUnit } from "./handyUnit.ts";
import { onScaled, onScaleRests, scoreScale } from "./scoreScale.ts";

/**
 * Holds what contributions show over the score's drawing. It moves and scales with the drawing, and outlives it: a
 * score that has been saved anew gets the layer back, with all that is in it. The layer itself counts in world units.
 * What lies in it is laid out in px, for the scale that `--laid-scale` says.
 */
export const scoreLayer = element("div", { id: "velmora-annotations-layer-score" });

/** All at once would hold up a score that plays on. */
const LAID_AT_ONCE = 4;
const PAUSE_MS = 50;

/** Still laid out for the scale before: the farthest from the middle of the window first. */
let outdated: HTMLElement[] = [];
let next: ReturnType<typeof setTimeout> | undefined;

/** A length for the style of something in the layer. */
export function inWorldUnits(length: number): string {
  return `calc(var(--world-unit) * ${length})`;
}

/** The size of letters: the same for eyes on scores of pixels and of millimetres. */
export function inLetterUnits(size: number): string {
  return `calc(var(--world-unit) * var(--handy-unit) * ${size})`;
}

export function layOverScore(added: HTMLElement): void {
  layOut(added);
  scoreLayer.append(added);
}

function layOut(laid: HTMLElement): void {
  laid.style.setProperty("--laid-scale", String(scoreScale()));
}

function layOutNearest(): void {
  outdated.splice(-LAID_AT_ONCE).forEach(layOut);
  if (outdated.length > 0) next = setTimeout(layOutNearest, PAUSE_MS);
}

function distanceFromMiddle(laid: Element): number {
  const { left, top } = laid.getBoundingClientRect();
  return Math.hypot(left - innerWidth / 2, top - innerHeight / 2);
}

function attach(): void {
  const drawing = scoreDrawing();
  if (!drawing) return;
  const { width, height } = drawing.viewBox.baseVal;
  const perUnit = unitsPerDrawingUnit(drawing);
  Object.assign(scoreLayer.style, { width: `${width * perUnit}px`, height: `${height * perUnit}px` });
  scoreLayer.style.setProperty("--handy-unit", String(handyUnit()));
  drawing.parentElement?.append(scoreLayer);
}

onProject("drawn", attach);
onRescaled(attach);
onScaled(() => {
  clearTimeout(next);
  scoreLayer.style.scale = String(scoreScale());
});
onScaleRests(() => {
  outdated = [...scoreLayer.querySelectorAll<HTMLElement>(":scope > *")]
    .map((each) => ({ each, distance: distanceFromMiddle(each) }))
    .sort((one, other) => other.distance - one.distance)
    .map(({ each }) => each);
  next = setTimeout(layOutNearest, PAUSE_MS);
});
