import { drawingOf, isOnScore } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { isPaintedDark, lightnessOf } from "../../ui/darkShapes.ts";

/** The window for which texts have the size that is written. */
const USUAL_WINDOW = { width: 1280, height: 800 };
const SMALLEST = 0.3;
const LARGEST = 2;

/** How large the drawing of a text's cue is here, compared with what the same drawing has in the usual window. */
export function sizeOfDrawing(cueElement: Element | null): number {
  const drawing =
    (cueElement && drawingOf(cueElement)) ?? document.querySelector<SVGSVGElement>("#scoreInner svg");
  const { width = 0, height = 0 } = drawing?.viewBox.baseVal ?? {};
  const perUnit = drawing?.getScreenCTM()?.a ?? 0;
  if (!width || !height || !perUnit) return 1;
  const across = USUAL_WINDOW.width / width;
  const down = USUAL_WINDOW.height / height;
  const isPage = cueElement !== null && !isOnScore(cueElement);
  const usual = isPage ? Math.min(across, down) : geometry.scrollMode === "vertical" ? across : down;
  return Math.min(LARGEST, Math.max(SMALLEST, perUnit / usual));
}

/** Looked at in a text's box, as shares of its sides: lines and notes that lie there don't make paper dark. */
const PLACES = [
  [0.5, 0.5],
  [0.1, 0.2],
  [0.9, 0.2],
  [0.1, 0.8],
  [0.9, 0.8],
] as const;

/** Lets a text be read on what it stands on; `letters` is the part of it that the cue's own style colours. */
export function suitGround(text: HTMLElement, letters: Element = text): void {
  const { x, y, width, height } = text.getBoundingClientRect();
  const dark = PLACES.filter(([across, down]) => isDarkAt(x + width * across, y + height * down));
  text.classList.toggle("is-on-dark", dark.length > PLACES.length / 2);
  text.classList.toggle("is-light", lightnessOf(getComputedStyle(letters).color) > 0.5);
}

/** In px of the window. */
export function isDarkAt(x: number, y: number): boolean {
  for (const shape of document.elementsFromPoint(x, y)) {
    if (!(shape instanceof SVGGeometryElement)) continue;
    const isDark = isPaintedDark(shape);
    if (isDark !== null) return isDark;
  }
  return false;
}
