import { onScanned } from "../../engine/scanHooks.ts";
import { drawnBoxOf } from "../../score/boxes/boxOf.ts";
import { drawnMatrix } from "../../score/boxes/drawnMatrix.ts";

/** How an element stands in the drawing. */
export interface Sight {
  /** In its own units. */
  readonly box: DOMRectReadOnly;
  readonly toScreen: DOMMatrix;
}

/** What has been looked at before a scan lets anything move: one layout then serves all that set out with the score. */
const seen = new Map<Element, Sight | null>();

/** Null for what is not drawn. */
export function sightOf(element: SVGGraphicsElement): Sight | null {
  return seen.get(element) ?? look(element);
}

/** Keeps the sight of it until the scan is over. */
export function lookAhead(element: SVGGraphicsElement): void {
  if (!seen.has(element)) seen.set(element, look(element));
}

function look(element: SVGGraphicsElement): Sight | null {
  const box = drawnBoxOf(element);
  const toScreen = drawnMatrix(element);
  if (!toScreen || (box.width === 0 && box.height === 0)) return null;
  return { box, toScreen };
}

onScanned(() => seen.clear());
