import { makeListeners } from "../../core/listeners.ts";
import { DEFAULT_DRAWING_COLOR } from "../../ui/colors.ts";

export const DEFAULT_STROKE_COLOR = DEFAULT_DRAWING_COLOR;
export const DEFAULT_STROKE_WIDTH = 3;

const MIN_STROKE_WIDTH = 1;
const MAX_STROKE_WIDTH = 20;

const changes = makeListeners("[drawing] A change of the pen was not shown:");
let color: string = DEFAULT_STROKE_COLOR;
let width = DEFAULT_STROKE_WIDTH;
let isShared = true;

/** Called when the pen has another colour or width, or draws for others than before. */
export const onPen = changes.add;

export const getStrokeColor = (): string => color;
/** In px, at every zoom. */
export const getStrokeWidth = (): number => width;
/** Whether new strokes are for everybody, or for this performer alone. */
export const isShareDrawing = (): boolean => isShared;

export function setStrokeColor(next: string): void {
  color = next || DEFAULT_STROKE_COLOR;
  changes.tell();
}

export function setStrokeWidth(next: number): void {
  width = Math.max(MIN_STROKE_WIDTH, Math.min(MAX_STROKE_WIDTH, next || DEFAULT_STROKE_WIDTH));
  changes.tell();
}

export function toggleShareDrawing(next?: boolean): boolean {
  isShared = typeof next === "boolean" ? next : !isShared;
  changes.tell();
  return isShared;
}
