import { boxOf } from "../boxes/boxOf.ts";

/** An element's box on the screen, in px; the corners of its own box decide, so a turned one may be negative. */
function bboxInScreen(element: SVGGraphicsElement): {
  x: number;
  y: number;
  width: number;
  height: number;
} {
  const matrix = element.getScreenCTM();
  if (!matrix) return { x: 0, y: 0, width: 0, height: 0 };
  const box = boxOf(element);
  const corner = new DOMPoint(box.x, box.y).matrixTransform(matrix);
  const opposite = new DOMPoint(box.x + box.width, box.y + box.height).matrixTransform(matrix);
  return { x: corner.x, y: corner.y, width: opposite.x - corner.x, height: opposite.y - corner.y };
}

/** Fits an inserted copy, still without a transform of its own, into the placeholder's box, from its top left corner. */
export function alignCloneAtPlaceholder_TopLeft(copy: SVGGElement, placeholder: SVGGraphicsElement): void {
  const slot = bboxInScreen(placeholder);
  const block = bboxInScreen(copy);
  const parent = placeholder.parentNode;
  const toParent = parent instanceof SVGGraphicsElement ? parent.getScreenCTM()?.inverse() : undefined;
  if (!toParent) return;
  const scale = fittingScale(slot, block);
  const slotCorner = new DOMPoint(slot.x, slot.y).matrixTransform(toParent);
  const blockCorner = new DOMPoint(block.x, block.y).matrixTransform(toParent);
  const x = slotCorner.x - scale * blockCorner.x;
  const y = slotCorner.y - scale * blockCorner.y;
  copy.setAttribute("transform", `matrix(${scale} 0 0 ${scale} ${x} ${y})`);
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** A placeholder or a block without a size leaves the block as large as it was drawn. */
function fittingScale(slot: Size, block: Size): number {
  if (!(slot.width > 0 && slot.height > 0 && block.width > 0 && block.height > 0)) return 1;
  const scale = Math.min(slot.width / block.width, slot.height / block.height);
  return Number.isFinite(scale) && scale > 0 ? scale : 1;
}
